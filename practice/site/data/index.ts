import { mountGiftCatalogues, mountGiftPictures } from '../../gifts.ts';
import type { Site } from '../../site.ts';
import { tellOfChanges } from './changes.ts';
import { mountPull } from './streamer-data.ts';

/** What the program fetches of its own accord: what the streamer has built, and the gifts of every platform. */
export function mountData({ open, app, realtime, data }: Site): void {
  tellOfChanges(app, realtime, data);
  mountPull(app, data);
  mountGiftPictures(open);
  mountGiftCatalogues(app);
}
