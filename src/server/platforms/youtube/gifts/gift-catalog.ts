import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { errorText } from '../../../../common/error-text.ts';
import { readJson } from '../../../../common/read-json.ts';
import { asRecord, isRecord } from '../../../../rules/values.ts';
import type { Services } from '../../../services.ts';
import { createGiftRegions, type GiftRegions, obsKey, writeGifts } from './gift-regions.ts';

/**
 * YouTube's gifts by name and by picture. The live chat names a gift but mostly doesn't tell its price. Prices come only
 * from the list that ships with the program: what chats teach is that a gift exists, and what it looks like.
 *
 * Names and the pictures' file keys match whatever their letter case.
 */
export interface YouTubeGiftCatalog extends GiftRegions {
  /** The price of one in jewels. Null when it is not known, also when gifts of different prices have this name. */
  resolveJewels(name: string, assetKey?: string): number | null;
  jewelsOf(name: string): number | null;
  jewelsOfAsset(assetKey: string): number | null;
  isAmbiguous(name: string): boolean;
  /** The picture to show, or empty. */
  imageOf(name: string, assetKey?: string): string;
  displayNameOf(name: string): string;
  all(): ListedGift[];
  /** Remembers a gift that the list lacks, or a picture that it lacks. Never fails; nobody needs to wait for the file. */
  learn(name: string, assetKey?: string, image?: string): Promise<LearnResult>;
  learnedCount(): number;
  size(): number;
  updatedAt(): string;
  regionsOf(name: string, assetKey?: string): string[];
  /** For each region, how many of the gifts were seen there. */
  regionCounts(): Record<string, number>;
}

export interface ListedGift {
  name: string;
  jewels: number | null;
  /** An address. */
  image: string;
  /** The path of a small copy on the member site, which goes before `image`. */
  local: string;
  /** The Japanese name. */
  ja: string;
  /** Only chats have shown it. */
  learned: boolean;
  /** The picture's file key. */
  asset: string;
  regions: string[];
}

type LearnResult =
  | { ok: true }
  /** The gift was known, without what is true here. */
  | { ok: true; filled: true; image: boolean; asset: boolean }
  | { ok: false; why: string };

type Gift = Omit<ListedGift, 'regions'>;

export const LEARNED_MAX = 500;

export function createYouTubeGiftCatalog(config: Services['config']): YouTubeGiftCatalog {
  const FILE = join(config.PROGRAM_DIR, 'resources', 'youtube-gift-catalog.json');
  const LEARNED_FILE = config.YOUTUBE_LEARNED_FILE;

  const shipped = readJson(FILE);
  if (!isRecord(shipped.gifts)) {
    console.warn('[youtube-gift-catalog] 名簿を読めませんでした。ギフトの金額は分からないまま動きます:', FILE);
  }
  const shippedGifts = Object.entries(asRecord(shipped.gifts));
  const byName = new Map(shippedGifts.map(([name, gift]) => [keyOf(name), giftOf(name, gift)]));
  const ambiguous = new Set(shippedGifts.flatMap(([name, gift]) => (asRecord(gift).ambiguous ? keyOf(name) : [])));
  const byAsset = new Map(
    Object.entries(asRecord(shipped.byAsset)).map(([key, gift]) => [keyOf(key), giftOf(asRecord(gift).name, gift)]),
  );
  const assetsByName = Map.groupBy(byAsset.keys(), (key) => keyOf(byAsset.get(key)?.name ?? ''));
  for (const [name, gift] of Object.entries(asRecord(readJson(LEARNED_FILE).gifts))) add(giftOf(name, gift));
  const { codesOf, ...regions } = createGiftRegions(config.YOUTUBE_REGIONS_FILE);

  /** Takes over what is not known yet, and tells what that is. */
  function add({ name, image, asset }: Pick<Gift, 'name' | 'image' | 'asset'>) {
    const known = byName.get(keyOf(name));
    if (!known) {
      byName.set(keyOf(name), { ...giftOf(name, { image, asset }), learned: true });
      return { isNew: true, image, asset };
    }
    const added = { isNew: false, image: known.image || known.local ? '' : image, asset: known.asset ? '' : asset };
    known.image ||= added.image;
    known.asset ||= added.asset;
    return added;
  }

  /** In one piece, and with the file as it now is: another server can have written to it. */
  function store(name: string, added: ReturnType<typeof add>) {
    const gifts = asRecord(readJson(LEARNED_FILE).gifts);
    const isStored = Object.hasOwn(gifts, name);
    if (isStored && added.isNew) return;
    if (!isStored && Object.keys(gifts).length >= LEARNED_MAX) {
      console.warn(`[youtube-gift-catalog] 覚えたギフトが上限（${LEARNED_MAX}件）に達したので、これ以上は覚えません`);
      return;
    }
    const before = giftOf(name, gifts[name]);
    const gift = { jewels: null, image: before.image || added.image, asset: before.asset || added.asset };
    const updatedAt = new Date().toISOString().slice(0, 10);
    writeGifts(LEARNED_FILE, { updatedAt, gifts: { ...gifts, [name]: gift } });
    const parts = [added.image && '絵', added.asset && '絵のファイル名'].filter(Boolean).join('と');
    const what = added.isNew ? '新しいギフトを覚えました' : `知っているギフトに${parts}を足しました`;
    console.log(`[youtube-gift-catalog] ${what}: ${name}（値段は不明のまま）`);
  }

  const jewelsOf = (name: string) => byName.get(keyOf(name))?.jewels ?? null;
  const jewelsOfAsset = (assetKey: string) => byAsset.get(keyOf(assetKey))?.jewels ?? null;

  function regionsOf(name: string, assetKey = '') {
    const assets = [assetKey, ...(assetsByName.get(keyOf(name)) ?? [])];
    const keys = [...assets.map((asset) => obsKey('', asset)), obsKey(name, '')];
    return [...new Set(keys.flatMap(codesOf))];
  }

  return {
    ...regions,
    resolveJewels: (name, assetKey = '') => jewelsOfAsset(assetKey) ?? jewelsOf(name),
    jewelsOf,
    jewelsOfAsset,
    isAmbiguous: (name) => ambiguous.has(keyOf(name)),
    imageOf(name, assetKey = '') {
      const gift = byAsset.get(keyOf(assetKey)) ?? byName.get(keyOf(name));
      return gift?.local || gift?.image || '';
    },
    displayNameOf: (name) => byName.get(keyOf(name))?.ja || name,
    all: () => Array.from(byName.values(), (gift) => ({ ...gift, regions: regionsOf(gift.name, gift.asset) })),

    async learn(sentName, assetKey = '', image = '') {
      const name = sentName.trim();
      if (!isSane(name)) return { ok: false, why: '名前が使えない' };
      const added = add({ name, image: image.slice(0, 300), asset: assetKey.slice(0, 80) });
      if (!added.isNew && !added.image && !added.asset) return { ok: false, why: '既に知っている' };
      // The file can wait until the gift has had its effect.
      await nextTurn();
      try {
        store(name, added);
      } catch (error) {
        const what = added.isNew ? 'ギフトを覚えられませんでした' : '絵を足せませんでした';
        console.warn(`[youtube-gift-catalog] ${what}:`, errorText(error));
      }
      if (added.isNew) return { ok: true };
      return { ok: true, filled: true, image: added.image !== '', asset: added.asset !== '' };
    },
    learnedCount: () => Array.from(byName.values()).filter(({ learned }) => learned).length,
    size: () => byName.size,
    updatedAt: () => textOr(shipped.updatedAt),

    regionsOf,
    regionCounts() {
      const counts: Record<string, number> = {};
      for (const { name, asset } of byName.values()) {
        for (const region of regionsOf(name, asset)) counts[region] = (counts[region] ?? 0) + 1;
      }
      return counts;
    },
  };
}

function keyOf(name: string): string {
  return name.trim().toLowerCase();
}

function isSane(name: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
  return name !== '' && name.length <= 60 && !/[\u0000-\u001f]/.test(name);
}

/** An entry of one of the files. Without a number it has no price, and never one when its name stands for several. */
function giftOf(name: unknown, entry: unknown): Gift {
  const { jewels, image, local, ja, asset, ambiguous } = asRecord(entry);
  return {
    name: textOr(name),
    jewels: typeof jewels === 'number' && !ambiguous ? jewels : null,
    image: textOr(image),
    local: textOr(local),
    ja: textOr(ja),
    learned: false,
    asset: textOr(asset),
  };
}

function textOr(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
