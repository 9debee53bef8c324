import { mountGiftCatalogues, mountGiftPictures } from '../../gifts.ts';
import type { Site } from '../../site.ts';
import { mountPull } from './streamer-data.ts';

/** What the program fetches of its own accord: what the streamer has built, and the gifts of every platform. */
export function mountData({ open, app, data }: Site): void {
  mountPull(app, data);
  mountGiftPictures(open);
  mountGiftCatalogues(app);
}
