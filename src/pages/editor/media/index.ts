/** Pictures and sounds for rules and overlays. */
export { chooseImage, imagePicker } from './choose-image.ts';
export { loadImages, resolveActionImage, type StockImage, stockImages } from './images.ts';
export { uploadImage } from './upload.ts';
