import type { GameDeclaration } from '../../../../../rules/editor/browser-games.ts';
import type { GamePreviewItem } from '../../../../../rules/editor/games.ts';
import { each, idOf, listOf, maybe, number, recordOf, shaped, text } from '../../../../../rules/shape.ts';
import { sendGames } from '../../../devices/pc-games/index.ts';
import { ask } from '../../../saving/request.ts';
import type { GameCard } from '../cards.ts';
import { DECLARATION, GAME_RULE } from '../web/shapes.ts';
import { findWebGame, gamePicture } from '../web/web-games.ts';

/** What viewers can set off in a game, and with what. */
export interface GiftPreview {
  items: readonly GamePreviewItem[];
  count: number;
}

const ITEM = recordOf<GamePreviewItem>({
  ...each(maybe(text), 'type', 'giftName', 'name', 'fx'),
  giftId: maybe(idOf),
  every: maybe(number),
});

/** Null when nobody can say. */
export async function readGiftPreview({ tpls: [choice], readGifts }: GameCard): Promise<GiftPreview | null> {
  if (readGifts) return previewOf(await readGifts());
  if (!choice || 'robloxGame' in choice) return null;
  if ('webGame' in choice) {
    const { path, isMulti } = findWebGame(choice.webGame) ?? {};
    if (!path || isMulti) return null;
    const answer = await ask('GET', `${path}game.json`);
    return answer.ok ? previewOf(firstRules(shaped(DECLARATION, answer.data), path)) : null;
  }
  if ('modGame' in choice) {
    // Which gift is for what, the site says when it makes the set.
    const picks = sendGames.peek()?.find(({ id }) => id === choice.modGame)?.picks;
    return previewOf(picks?.map(({ label, icon = null }) => ({ name: label, fx: icon })));
  }
  const answer = await ask('GET', `/api/web/templates/${encodeURIComponent(choice.template.id)}/preview`);
  return answer.ok ? previewOf(shaped(listOf(ITEM), answer.data.items), shaped(number, answer.data.count)) : null;
}

/** What a game of the browser begins with. */
export function firstRules({ settings = [], effects = [] }: GameDeclaration, path: string): GamePreviewItem[] {
  const rules = shaped(listOf(GAME_RULE), settings.find(({ type }) => type === 'rules')?.def);
  return rules.map(({ trigger = {}, effect, label, image }) => {
    const { type, giftName, giftIds, every } = trigger;
    const known = effects.find(({ k }) => k === effect);
    const picture = image || known?.icon;
    return {
      ...(type && { type }),
      ...(giftName && { giftName }),
      ...(giftIds?.[0] !== undefined && { giftId: giftIds[0] }),
      ...(every && { every }),
      name: label || known?.label || '',
      fx: picture ? gamePicture(picture, path) : null,
    };
  });
}

function previewOf(given: readonly GamePreviewItem[] | undefined, count = 0): GiftPreview | null {
  const items = given?.filter(({ name, giftName, type }) => name || giftName || type) ?? [];
  return items.length > 0 ? { items, count: Math.max(count, items.length) } : null;
}

const MOST = 3;

/** The dearest ones, and of the rest the cheapest that cost something. */
export function dearestAndCheapest<Item>(
  items: readonly Item[],
  coinsOf: (item: Item) => number,
): { hl: Item[]; sm: Item[] } {
  const dearest = [...items].sort((a, b) => coinsOf(b) - coinsOf(a));
  const rest = items.filter((item) => coinsOf(item) > 0 && !dearest.slice(0, MOST).includes(item));
  return { hl: dearest.slice(0, MOST), sm: rest.sort((a, b) => coinsOf(a) - coinsOf(b)).slice(0, MOST) };
}

/** What a viewer does for it. `isName`: it is a gift's name, and no word to translate. */
export function triggerName({ type = 'gift', giftName, every = 1 }: GamePreviewItem): { text: string; isName?: true } {
  if (type === 'like') return { text: every > 1 ? `いいね ${every}回` : 'いいね' };
  const word = { follow: 'フォロー', subscribe: 'サブスク', chat: 'コメント' }[type];
  if (word) return { text: word };
  return giftName ? { text: giftName, isName: true } : { text: 'ギフト' };
}
