import { normalizeGiftName, pickGiftName } from '../../../rules/matching/trigger-match.ts';
import { asRecord, isRecord, numberOr } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import type { CatalogClient, MasterCatalog } from './catalog-client.ts';

/** What the gift picker and the overlays read from the catalogue. Without one, everything here is empty. */
export interface GiftLists {
  /** The gifts to choose from, with the names of this region or else of the streamer's own one. */
  catalogGiftsForPicker(region?: string): CatalogEntry[];
  /** By normalised name. Stays the same map until the catalogue changes; so does the next one. */
  loadGiftsMap(): ReadonlyMap<string, NamedGift>;
  /** Pictures by gift id. */
  loadGiftImgById(): ReadonlyMap<string, string>;
}

export interface NamedGift {
  name: string;
  coins: number;
  /** An address, or empty. */
  img: string;
  id: number | null;
}

/** One gift of the picker. TikTok has the same gift under several ids, each for some regions. */
export interface CatalogEntry extends NamedGift {
  /** Where the gift was seen. */
  regions: string[];
  /** All ids that the gift can come with. */
  giftIds: number[];
}

/** A gift that only the streamer's own lives have shown, as it is stored. */
export type ExtraGift = Readonly<Record<string, unknown>>;

export function createGiftLists(
  services: Pick<Services, 'db'>,
  { getCatalog }: Pick<CatalogClient, 'getCatalog'>,
): GiftLists {
  const ownRegion = () => services.db.getSetting('gift_picker_region') || 'JP';
  const giftsByName = oncePerCatalog((catalog) => {
    const region = ownRegion();
    const byName = new Map<string, NamedGift>();
    for (const { names, isCommunity, id, coins, img } of giftsOf(catalog)) {
      const name = pickGiftName(names, region);
      if (name && !isCommunity && !byName.has(name)) byName.set(name, { name, coins, img, id });
    }
    return byName;
  });
  const picturesById = oncePerCatalog(
    (catalog) => new Map(giftsOf(catalog).flatMap(({ key, img }): [string, string][] => (img ? [[key, img]] : []))),
  );

  return {
    catalogGiftsForPicker(region) {
      const catalog = getCatalog();
      return catalog ? pickerEntries(catalog, region || ownRegion()) : [];
    },
    loadGiftsMap: () => giftsByName(getCatalog()),
    loadGiftImgById: () => picturesById(getCatalog()),
  };
}

/** The overlays ask several times a second, and a catalogue has thousands of gifts. */
function oncePerCatalog<Value>(build: (catalog: MasterCatalog) => ReadonlyMap<string, Value>) {
  let from: MasterCatalog | null = null;
  let built: ReadonlyMap<string, Value> = new Map();
  return (catalog: MasterCatalog | null) => {
    if (catalog !== from) {
      built = catalog ? build(catalog) : new Map();
      from = catalog;
    }
    return built;
  };
}

/** The smallest id first: a record keeps keys that are whole numbers in that order. */
function giftsOf({ gifts, names, observations }: MasterCatalog) {
  return Object.entries(gifts).flatMap(([key, gift]) => {
    if (!isRecord(gift)) return [];
    return {
      key,
      id: numberOr(key, null),
      coins: numberOr(gift.coins, 0),
      img: typeof gift.image_url === 'string' ? gift.image_url : '',
      names: asRecord(names[key]),
      regions: Object.keys(asRecord(observations[key])),
      /** The streamer's own gift, which nobody else's viewers can send. */
      isCommunity: Boolean(gift.is_community),
      isPack: Boolean(gift.is_pack),
    };
  });
}

/** The ids of all gifts that every streamer's viewers can send. */
export function commonGiftIds(catalog: MasterCatalog): Set<string> {
  return new Set(giftsOf(catalog).flatMap(({ key, isCommunity }) => (isCommunity ? [] : key)));
}

function pickerEntries(catalog: MasterCatalog, region: string): CatalogEntry[] {
  const groups = new Map<string, { entry: CatalogEntry; mostRegions: number }>();
  const singles: CatalogEntry[] = [];
  for (const { id, coins, img, names, regions, isCommunity, isPack } of giftsOf(catalog)) {
    const name = pickGiftName(names, region);
    if (!name || isCommunity || isPack || regions.length === 0) continue;
    const entry = { name, coins, img, id, regions, giftIds: id === null ? [] : [id] };
    const key = giftKey(entry);
    if (!key) {
      singles.push(entry);
      continue;
    }
    const group = groups.get(key);
    if (!group) {
      groups.set(key, { entry, mostRegions: regions.length });
      continue;
    }
    const { entry: shown } = group;
    shown.giftIds.push(...entry.giftIds);
    shown.regions = [...new Set([...shown.regions, ...regions])];
    // The most usual id stands for all. In a tie it is the smallest, which came first.
    if (regions.length > group.mostRegions) {
      group.mostRegions = regions.length;
      shown.id = id;
      shown.img = img;
    }
  }
  return [...Array.from(groups.values(), ({ entry }) => entry), ...singles];
}

/** What all ids of one gift have in common. Null: without a picture nobody can tell. */
function giftKey({ name, coins, img }: { name?: unknown; coins?: unknown; img?: unknown }): string | null {
  const picture = giftImgKey(img);
  return picture && `${coins}/${picture}/${normalizeGiftName(name)}`; // A picture's key has no "/".
}

/** What the addresses of one gift's picture have in common, whatever host and region they are for. */
export function giftImgKey(address: unknown): string | null {
  if (typeof address !== 'string') return null;
  return /(?:^|[/?#])([^/?#]+?)(?:\.(?:png|webp|jpe?g))?~tplv-obj/.exec(address)?.[1] ?? null;
}

/**
 * The catalogue's entries and the extra gifts, each gift once. An extra gift takes the place of the entries with its id
 * or its picture: it has the name with which the gift comes in this streamer's lives. It also takes over their ids, or a
 * rule made from it would miss the viewers of other regions.
 */
export function mergeCatalogIntoBase(
  base: readonly CatalogEntry[],
  extras: readonly ExtraGift[],
): (CatalogEntry | ExtraGift)[] {
  const byId = Map.groupBy(base, ({ id }) => id);
  const byPicture = Map.groupBy(base, ({ img }) => giftImgKey(img));
  const replaced = new Set<CatalogEntry>();
  // The viewers of each region bring a gift with an id of their own.
  const found = Map.groupBy<unknown, ExtraGift>(extras, (extra) => giftKey(extra) ?? extra);
  const merged = Array.from(found.values(), (variants) => {
    const [shown] = variants;
    const name = normalizeGiftName(shown?.name);
    const picture = giftImgKey(shown?.img);
    const ids = variants.flatMap(({ id }) => numberOr(id, []));
    const same = [...((picture && byPicture.get(picture)) || []), ...ids.flatMap((id) => byId.get(id) ?? [])];
    for (const entry of same) replaced.add(entry);
    const giftIds = [...new Set([...ids, ...same.flatMap((entry) => entry.giftIds)])];
    return { gift: { ...shown, name, ...(giftIds.length > 1 && { giftIds }) }, replaces: same.length > 0 };
  });

  const kept = base.filter((entry) => !replaced.has(entry));
  const names = new Set(kept.map(({ name }) => name));
  // What has taken an entry's place stays even when another entry has its name, or the gift would be gone.
  const added = merged.filter(({ gift, replaces }) => replaces || !names.has(gift.name));
  return [...kept, ...added.map(({ gift }) => gift)];
}
