/** For pages that show overlays, and nothing else of their cards. */
export { holdPreviews, previewsPlay, previewsSound } from './switches.ts';
