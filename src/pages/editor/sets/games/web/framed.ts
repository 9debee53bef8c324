import { asList } from '../../../../../rules/values.ts';
import { boot } from '../../../boot.ts';
import { overlayToken } from '../../../frame/stream-address.tsx';
import { realAddress } from './addresses.ts';
import type { WebGame } from './web-games.ts';

/**
 * A phone can stream its screen with a game and overlays around it. The member site has a page that shows both, as the set
 * has them.
 */
const FRAMED = ['quillhop', 'corvimesh', 'zibblet', 'counter'] as const;
export type FramedGame = (typeof FRAMED)[number];

/** The site offers it for this game. */
export function isFramed({ id }: Pick<WebGame, 'id'>): boolean {
  return FRAMED.some((one) => one === id) && asList(boot.STUDIO_GAME_FRAME).includes(id);
}

export function frUrl({ id }: Pick<WebGame, 'id'>, set: number): string {
  return `${realAddress(`/game-frame/${id}/`)}&set=${set}`;
}

/** From the list nobody knows yet whether the set has overlays around its game: the site's page looks itself. */
export function playUrlOf(game: WebGame, set: number): string {
  return isFramed(game) && overlayToken() ? `${frUrl(game, set)}&auto=1` : realAddress(game.path);
}
