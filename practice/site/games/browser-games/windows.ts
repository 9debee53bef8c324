import { isForGuest } from '../../data/asking.ts';

/** All windows in which somebody has the game open. Guests reach only those of guests. */
export const windowsOf = (game: string) => `${isForGuest() ? 'guest-game' : 'game'}:${game}`;
