import type { Services } from '../../services.ts';
import { imageOf as kickPictureOf } from '../kick/gifts.ts';
import { type CatalogClient, createCatalogClient } from './catalog-client.ts';
import { createGiftLists, type GiftLists } from './gift-lists.ts';
import { createLimitedGifts, type LimitedGifts } from './limited-gifts.ts';
import { createYouTubeGifts, type YouTubeGifts } from './youtube-gifts.ts';

/** Which gifts there are, with name, picture and price. It has no part in what a received gift sets off. */
export interface GiftCatalog extends CatalogClient, GiftLists, LimitedGifts, YouTubeGifts {
  /** The picture of Kick's or YouTube's gift with this name, or empty. These gifts have no numbers to find them by. */
  pictureElsewhere(name: string): string;
}

export function createGiftCatalog(services: Pick<Services, 'config' | 'db' | 'emitters' | 'log'>): GiftCatalog {
  const catalog = createCatalogClient(services);
  const youTubeGifts = createYouTubeGifts(services);
  return {
    ...catalog,
    ...createGiftLists(services, catalog),
    ...createLimitedGifts(services, catalog),
    ...youTubeGifts,
    pictureElsewhere: (name) => kickPictureOf('', name) || youTubeGifts.youTubePictureOf(name),
  };
}
