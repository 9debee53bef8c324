import { isForGuest } from '../../data/asking.ts';

/** All windows in which somebody has the game open. A guest's are his own, and he reaches no others. */
export const windowsOf = (game: string) => `${isForGuest() ? 'guest-game' : 'game'}:${game}`;
