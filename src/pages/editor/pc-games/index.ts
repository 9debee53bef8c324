/** The games that rules can send to. */
export { loadSendGames, retrySendGames, sendGameById, sendGames, sendGamesState } from './send-games.ts';
