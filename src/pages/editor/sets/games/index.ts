import { registerGamePictures, registerPanel } from '../my-sets/index.ts';
import { games, gpLoad, templates } from './catalogue.ts';
import { setGameCard } from './own-sets.ts';
import { FindBand } from './picker/find-band.tsx';
import { GamePicker } from './picker/picker.tsx';

/** The games that sets can be made for, and the way from a game to a set that works. */
export {
  type GameCard,
  GP_WHERE,
  gpNewOf,
  gpPopOf,
  gpRecentAdd,
  type Popularity,
  webCard,
} from './cards.ts';
export {
  cardOfWebGame,
  categories,
  gameByKey,
  games,
  gamesState,
  gpLoad,
  gpPopRead,
  popularity,
  registerGames,
  templates,
} from './catalogue.ts';
export { GameWindows } from './game-windows.tsx';
export { creation, gpInfo, type OnMade } from './make-set.ts';
export { GameOffer } from './picker/game-offer.tsx';
export {
  openPosterWall,
  openSubcategoryModal,
  openTemplateModal,
  openTemplateModalAll,
  openTemplateModalByCategory,
  tplPublicOnly,
} from './templates/template-windows.ts';
export { isTokenMissing, maskedAddress, openGame, openWebPage, realAddress } from './web/addresses.ts';
export { type FramedGame, frUrl, isFramed } from './web/framed.ts';
export { gameOfSet, notePlayed, playedSet, startingSet, takeSet } from './web/play.ts';
export { PlayButton } from './web/play-button.tsx';
export { openRoom, type RoomOptions, registerRooms } from './web/rooms.ts';
export { DECLARATION, GAME_RULE } from './web/shapes.ts';
export {
  COUNTER_GAME,
  declarationAddress,
  findMissingGame,
  findWebGame,
  gamePicture,
  mobileHomeGames,
  newerWebGame,
  type WebGame,
  webGames,
} from './web/web-games.ts';
export { firstRules } from './window/gift-preview.ts';

export function startGames(): void {
  registerPanel({ place: 'above-cards', name: 'ゲームを探す', view: FindBand });
  registerPanel({ place: 'below-cards', name: 'ゲームを選ぶ', view: GamePicker });
  registerGamePictures((set) => setGameCard(set, games.value ?? [], templates.value));
  void gpLoad();
}
