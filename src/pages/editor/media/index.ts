/** Pictures and sounds for rules and overlays. */
export { chooseImage, imagePicker } from './choose-image.ts';
