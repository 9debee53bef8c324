import { boot } from '../../boot.ts';
import { registerGames } from '../../sets/games/index.ts';
import { registerMoreGames } from '../../tabs/mobile/index.ts';
import { robloxCards } from './cards.ts';
import { RobloxOnPhone } from './phone-games.tsx';

/** Sets for games of Roblox. Only the member site makes them. */
export function startRobloxGames(): void {
  if (!boot.STUDIO_ROBLOX) return;
  registerGames(robloxCards());
  registerMoreGames(RobloxOnPhone);
}
