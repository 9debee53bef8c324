import type { Services } from '../../services.ts';
import { type CatalogClient, createCatalogClient } from './catalog-client.ts';
import { createGiftLists, type GiftLists } from './gift-lists.ts';
import { createLimitedGifts, type LimitedGifts } from './limited-gifts.ts';
import { createYouTubeGifts, type YouTubeGifts } from './youtube-gifts.ts';

/** Which gifts there are, with name, picture and price. It has no part in what a received gift sets off. */
export interface GiftCatalog extends CatalogClient, GiftLists, LimitedGifts, YouTubeGifts {}

export function createGiftCatalog(services: Pick<Services, 'config' | 'db' | 'emitters' | 'log'>): GiftCatalog {
  const catalog = createCatalogClient(services);
  return {
    ...catalog,
    ...createGiftLists(services, catalog),
    ...createLimitedGifts(services, catalog),
    ...createYouTubeGifts(services),
  };
}
