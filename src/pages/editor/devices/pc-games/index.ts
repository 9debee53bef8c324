import type { ReadonlySignal } from '@preact/signals';
import { h } from 'preact';
import { needsProgram } from '../../frame/needs-program.tsx';
import { place } from '../../frame/place.ts';
import { registerPanel } from '../../sets/my-sets/index.ts';
import { arePanelsSeen, GamePanels } from './game-panels.tsx';
import { followGames } from './game-states.ts';

/** The games that rules can send to. */
export { gameArt, gameTileIcon, siteAddress } from './game-art.ts';
export { GameCover } from './game-cover.tsx';
export { SEND_GAME_PARAM } from './send-game-shape.ts';
export { currentPick, loadSendGames, retrySendGames, sendGameById, sendGames, sendGamesState } from './send-games.ts';

/** `needed`: those on this computer that the open set's rules reach. */
export function startPcGames(needed: ReadonlySignal<readonly string[]>): void {
  if (place.inProgram) followGames(needed, arePanelsSeen);
  const view = needsProgram(() => h(GamePanels, { ids: needed.value }));
  registerPanel({ place: 'side', name: 'PC ゲーム', view });
}
