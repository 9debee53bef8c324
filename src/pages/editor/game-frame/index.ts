/** Where a game and its overlays stand on the phone's picture. Loaded when it is opened. */
export { GameFrame } from './game-frame.tsx';
