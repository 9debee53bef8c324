/** Where a game and its overlays stand on the phone's picture. Loaded when it is opened. */
export { GameFrame } from './game-frame.tsx';
export { drawPictureFrame, type PictureScreen } from './picture-frame.tsx';
