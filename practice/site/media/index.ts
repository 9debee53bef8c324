import type { Site } from '../../site.ts';
import { mountCovers } from './covers.ts';
import { mountPictureFiles, mountPictures } from './pictures.ts';
import { mountReadyMedia } from './ready-media.ts';
import { mountSoundLists, mountSounds } from './sounds.ts';

/** Pictures, sounds and videos: those that the site has ready, and those that the streamer brings along. */
export function mountMedia({ open, app, files }: Site): void {
  mountCovers(open);
  mountReadyMedia(open);
  mountPictureFiles(open, files('pictures'));
  mountPictures(app, files('pictures'));
  mountSoundLists(open, files('sounds'));
  mountSounds(app, files('sounds'));
}
