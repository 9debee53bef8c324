/** The settings of the browser games, as each game itself describes them, and its picture with them. */
export { CopyAddress } from './copy-address.tsx';
export { Field, GameFields, NotedFields } from './fields.tsx';
export { GameStage } from './game-stage.tsx';
export { createGameSettings, type GameSettings, gameSettings, settingsAddress } from './settings.ts';
export { isListShown, sidesOf } from './values.ts';
