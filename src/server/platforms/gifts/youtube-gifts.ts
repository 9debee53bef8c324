import { errorText } from '../../../common/error-text.ts';
import { asList, asRecord, isRecord } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import type { Services } from '../../services.ts';
import { createYouTubeGiftCatalog, type YouTubeGiftCatalog } from '../youtube/gifts/gift-catalog.ts';

/** YouTube's gifts. They have no ids: rules know them by name. */
export interface YouTubeGifts {
  /** What the program knows of them by itself. Its files are read when somebody asks for the first time. */
  youTubeCatalog(): YouTubeGiftCatalog;
  /** For the gift picker: gifts with a price first, cheap ones before dear ones. */
  youTubeGiftsForPicker(): YouTubePickerGift[];
  /** An address, or empty. */
  youTubePictureOf(name: string): string;
  /** Fetches the member site's list, at most every half hour unless forced. Never fails. */
  refreshYouTubeCatalog(reason: 'startup' | 'picker' | 'force'): Promise<void>;
  /** Tells the member site of a gift whose price nobody knows. Returns at once. */
  contributeYouTubeGift(gift: { name: string; assetKey?: string; image?: string }): void;
}

export interface YouTubePickerGift {
  id: null;
  key: string;
  name: string;
  /** The price of one in jewels. */
  coins: number | null;
  img: string;
  unknownPrice: boolean;
}

const YT_CATALOG_TTL_MS = 30 * 60_000;
/** The site needs a moment before its list has the new gift. */
const REFETCH_DELAY_MS = 3000;

export function createYouTubeGifts(services: Pick<Services, 'config' | 'log'>): YouTubeGifts {
  let _ytCatalog: { gifts: readonly unknown[]; at: number } = { gifts: [], at: Number.NEGATIVE_INFINITY };
  const _ytContributed = new Set<string>();
  let catalog: YouTubeGiftCatalog | undefined;
  const youTubeCatalog = () => {
    catalog ??= createYouTubeGiftCatalog(services.config);
    return catalog;
  };
  const note = (line: string) => services.log.log('gift-merge', line);

  async function refreshYouTubeCatalog(reason: 'startup' | 'picker' | 'force') {
    const { config } = services;
    if (!config.AUTH_TOKEN) return;
    if (reason !== 'force' && performance.now() - _ytCatalog.at < YT_CATALOG_TTL_MS) return;
    try {
      const gifts = asList(asRecord(await askSite(config, '/api/youtube/catalog')).gifts);
      if (gifts.length === 0) return;
      _ytCatalog = { gifts, at: performance.now() };
      note(`YouTubeの名簿を取得: ${gifts.length}種 (${reason})`);
    } catch (error) {
      note(`YouTubeの名簿を取れなかった: ${errorText(error)}`);
    }
  }

  async function contribute(gift: { name: string; assetKey: string; image: string }) {
    const answer = await askSite(services.config, '/api/youtube/catalog/contribute', { gift }).catch(() => null);
    if (asRecord(answer).added === true) note(`YouTubeの共有名簿へ登録: ${gift.name}`);
  }

  return {
    youTubeCatalog,
    youTubeGiftsForPicker() {
      const fetched = _ytCatalog.gifts.filter(isRecord);
      const gifts = fetched.length > 0 ? fetched : youTubeCatalog().all();
      return gifts.map((gift) => pickerGift(gift, services.config.MEMBER_SITE_URL)).sort(byPriceAndName);
    },
    youTubePictureOf(name) {
      const fetched = _ytCatalog.gifts.filter(isRecord).find((gift) => gift.name === name);
      return fetched ? pickerGift(fetched, services.config.MEMBER_SITE_URL).img : youTubeCatalog().imageOf(name);
    },
    refreshYouTubeCatalog,
    contributeYouTubeGift({ name, assetKey = '', image = '' }) {
      if (!services.config.AUTH_TOKEN || !name || _ytContributed.has(name)) return;
      _ytContributed.add(name);
      void contribute({ name, assetKey, image });
      setTimeout(() => refreshYouTubeCatalog('force'), REFETCH_DELAY_MS);
    },
  };
}

function pickerGift(
  gift: { name?: unknown; jewels?: unknown; local?: unknown; image?: unknown },
  siteUrl: string,
): YouTubePickerGift {
  const name = typeof gift.name === 'string' ? gift.name : '';
  const coins = typeof gift.jewels === 'number' ? gift.jewels : null;
  // The mark is the one of the site's own pages: caches then have one picture for both.
  const img = gift.local ? `${siteUrl}${gift.local}?r=2` : typeof gift.image === 'string' ? gift.image : '';
  return { id: null, key: name, name, coins, img, unknownPrice: coins === null };
}

function byPriceAndName(a: YouTubePickerGift, b: YouTubePickerGift): number {
  const price = ({ coins }: YouTubePickerGift) => coins ?? Number.POSITIVE_INFINITY;
  return price(a) === price(b) ? a.name.localeCompare(b.name) : price(a) - price(b);
}
