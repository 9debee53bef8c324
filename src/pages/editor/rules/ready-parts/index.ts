/** What the rules of ready-made sets do, to take into one's own. */
export { PartGallery } from './part-gallery.tsx';
export { type ReadyPart, stepsFrom } from './parts.ts';
export { keepPartImage, refusalOf } from './take-part.ts';
