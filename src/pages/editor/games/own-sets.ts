import type { SetTemplate, WebSet } from '../../../rules/editor-records.ts';
import type { GameCard } from './cards.ts';

/** Which sets belong to which games. */

type Templates = readonly SetTemplate[];

/** The streamer's own sets of a game. */
export function gpMine({ kind, name, tpls }: GameCard, sets: readonly WebSet[], templates: Templates): WebSet[] {
  return sets.filter((set) => {
    if (kind === 'mod') return set.categoryName === name;
    if (set.sourceTemplateId) return tpls.some(({ id }) => id === String(set.sourceTemplateId));
    return tpls.some((template) => template.name === set.templateName) && isOnlyOne(set, templates);
  });
}

/** The game that a set was made for. */
export function setGameCard(set: WebSet, cards: readonly GameCard[], templates: Templates): GameCard | undefined {
  const isTold = isOnlyOne(set, templates);
  return cards.find(({ kind, name, tpls }) =>
    kind === 'mod' ? set.categoryName === name : isTold && tpls.some((template) => template.name === set.templateName),
  );
}

/** Of two templates with one name, nobody knows which it was. */
function isOnlyOne({ templateName }: WebSet, templates: Templates): boolean {
  return templates.filter(({ name }) => name === templateName).length === 1;
}
