/** Kick's gifts: ten, and the set doesn't grow. Kick sends no pictures with them, so ours lie in `public/kick-gift`. */
export interface KickGift {
  id: string;
  name: string;
  /** The price of one, in Kicks. */
  coins: number;
  tier: 'BASIC' | 'MID' | 'HIGHER';
}

export const GIFTS: readonly KickGift[] = [
  { id: 'hell_yeah', name: 'Hell Yeah', coins: 1, tier: 'BASIC' },
  { id: 'hype', name: 'Hype', coins: 10, tier: 'BASIC' },
  { id: 'skull_emoji', name: 'Skull Emoji', coins: 50, tier: 'BASIC' },
  { id: 'full_send', name: 'Full Send', coins: 100, tier: 'BASIC' },
  { id: 'rage_quit', name: 'Rage Quit', coins: 500, tier: 'MID' },
  { id: 'pack_it_up', name: 'Pack It Up', coins: 1000, tier: 'MID' },
  { id: 'yap', name: 'YAP', coins: 2000, tier: 'MID' },
  { id: 'stomp', name: 'Stomp', coins: 5000, tier: 'HIGHER' },
  { id: 'flex', name: 'Flex', coins: 10000, tier: 'HIGHER' },
  { id: 'boooom', name: 'BOOOOOM', coins: 50000, tier: 'HIGHER' },
];

/** The member site has the same pictures at the same place: the path means the same on its overlays. */
export const LOCAL_DIR = '/kick-gift/';

const BY_ID = new Map(GIFTS.map((gift) => [gift.id, gift]));
const BY_NAME = new Map(GIFTS.map((gift) => [gift.name.toLowerCase(), gift]));

export function find(id: string, name: string): KickGift | undefined {
  return BY_ID.get(id) ?? BY_NAME.get(name.trim().toLowerCase());
}

/** The path of the gift's picture; empty for one that isn't on the list. */
export function imageOf(id: string, name: string): string {
  const gift = find(id, name);
  return gift ? `${LOCAL_DIR}${gift.id}.webp` : '';
}
