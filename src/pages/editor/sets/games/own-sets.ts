import type { SetTemplate } from '../../../../rules/editor/games.ts';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import type { GameCard } from './cards.ts';

/** Which sets belong to which games. */

type Templates = readonly SetTemplate[];

/** The streamer's own sets of a game. */
export function setsOfGame({ kind, tpls }: GameCard, sets: readonly WebSet[], templates: Templates): WebSet[] {
  return sets.filter((set) => {
    if (kind === 'web') return tpls.some((one) => 'webGame' in one && set.webGames?.includes(one.webGame));
    if (kind === 'mod') return tpls.some(({ name }) => set.categoryName === name);
    if (set.sourceTemplateId) return tpls.some(({ id }) => id === String(set.sourceTemplateId));
    return tpls.some((template) => template.name === set.templateName) && isOnlyOne(set, templates);
  });
}

/** The game that a set was made for. */
export function setGameCard(set: WebSet, cards: readonly GameCard[], templates: Templates): GameCard | undefined {
  const isTold = isOnlyOne(set, templates);
  return (
    cards.find(({ tpls }) => tpls.some((one) => 'webGame' in one && one.webGame === set.webGames?.[0])) ??
    cards.find(({ kind, name, tpls }) =>
      kind === 'tpl'
        ? isTold && tpls.some((template) => template.name === set.templateName)
        : set.categoryName === name,
    )
  );
}

/** Of two templates with one name, nobody knows which it was. */
function isOnlyOne({ templateName }: WebSet, templates: Templates): boolean {
  return templates.filter(({ name }) => name === templateName).length === 1;
}
