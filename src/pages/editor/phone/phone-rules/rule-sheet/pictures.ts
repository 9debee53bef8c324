import { signal } from '@preact/signals';
import { chooseImage, keepImage, type StockImage } from '../../../rules/media/index.ts';
import { pcToast } from '../../../ui/index.ts';
import { ownPicture } from '../effects.ts';
import { findRule, type RuleEditing } from './editing.ts';

const REFUSED = '画像を取り込めませんでした。画像は付いていません';

/** The rule whose sheet is in sight, and why it has no picture. */
export const shownEditing = signal<RuleEditing | null>(null);
export const pictureProblem = signal('');

/** A picture has to lie at the member site before a game can show it. It is chosen at once, and brought there meanwhile. */
export async function choosePicture(editing: RuleEditing): Promise<void> {
  const { game, declaration, change } = editing;
  pictureProblem.value = '';
  const ofGame = picturesOf(editing);
  const chosen = await chooseImage({ ofGame: { name: declaration.name || game.game.name, images: ofGame } });
  if (!chosen) return;
  const stored = storedPath(chosen.url);
  change({ image: stored ?? chosen.url });
  if (stored) return;
  const answer = await keepImage(chosen);
  if (answer.ok) replacePicture(editing, chosen.url, answer.data);
  // The game's own pictures show without being stored.
  else if (!ofGame.includes(chosen)) replacePicture(editing, chosen.url, '');
}

/** The sheet may be closed by now, the rule saved or even opened again. Whatever was chosen since stays. */
function replacePicture({ game, key }: RuleEditing, chosen: string, image: string) {
  const rule = findRule(game, key);
  const isSaved = rule?.image === chosen;
  if (rule && isSaved) game.rules.change({ is: 'written', key, fields: { image } });
  const shown = shownEditing.peek();
  const isShown = shown?.key === key && shown.draft.peek().image === chosen;
  if (isShown) shown.change({ image });
  if (image) return;
  if (isShown) pictureProblem.value = REFUSED;
  else if (isSaved) pcToast(REFUSED);
}

/** Those of the game's effects, each once. */
function picturesOf({ game: { game }, declaration: { effects = [] } }: RuleEditing): readonly StockImage[] {
  const byAddress = new Map<string, StockImage>();
  for (const effect of effects) {
    const url = ownPicture(effect, game);
    const image = { key: `wg:${game.id}:${effect.k}`, group: '', label: effect.short || effect.label, url };
    if (url && !byAddress.has(url)) byAddress.set(url, image);
  }
  return [...byAddress.values()];
}

/** Null for one that doesn't lie at the member site yet. */
function storedPath(url: string): string | null {
  if (url.startsWith('/oi/')) return url;
  return /^https?:\/\/[^/]+(\/oi\/[0-9a-f]{64}\.[a-z]+)$/.exec(url)?.[1] ?? null;
}
