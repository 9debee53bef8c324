/** The games that rules can send to. */
export { currentPick, loadSendGames, retrySendGames, sendGameById, sendGames, sendGamesState } from './send-games.ts';
