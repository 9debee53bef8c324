/** The games that rules can send to. */
export { gameArt, gameTileIcon, siteAddress } from './game-art.ts';
export { currentPick, loadSendGames, retrySendGames, sendGameById, sendGames, sendGamesState } from './send-games.ts';
