/** Pictures and sounds for rules and overlays. */
export { bringImage, chooseImage, ingestImage, keepImage } from './choose-image.ts';
export { ImageWindow } from './image-window.tsx';
export { loadImages, resolveActionImage, type StockImage } from './images.ts';
export { OwnSound } from './own-sound.tsx';
export { hearSound, stopSound } from './player.ts';
export { followRuleSounds } from './rule-sounds.ts';
export { editSound, type SoundEditing } from './sound-editing.ts';
export { type SoundTab, SoundTabs, SoundVolume } from './sound-fields.tsx';
export { loadSounds, SOUND_LISTS, soundsNamed } from './sound-lists.ts';
export { SoundWindow } from './sound-window.tsx';
export { uploadImage, uploadSound, uploadVideo } from './upload.ts';
