import { registerPanel } from '../my-sets/index.ts';
import { GameCards } from './game-cards.tsx';

/** Games in the browser that viewers play by gifting, as the open set drives them. */
export { GameScreens } from './game-screens.tsx';
export { onlyGame } from './only-game.ts';
export { closeGameSettings, openedGame, openGameSettings } from './opened-game.ts';

export function startBrowserGames(): void {
  registerPanel({ place: 'side', name: 'ブラウザのゲーム', view: GameCards });
}
