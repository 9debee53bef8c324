/** The looks that overlays share, in the order in which they are offered. Those with a season are drawn only during it. */
export const THEMES: readonly { id: string; season?: string }[] = [
  { id: 'standard' },
  { id: 'dark' },
  { id: 'glass' },
  { id: 'neon' },
  { id: 'cute' },
  { id: 'xmas', season: 'xmas' },
  { id: 'xmas2', season: 'xmas' },
  { id: 'xmas3', season: 'xmas' },
  { id: 'autumn', season: 'autumn' },
  { id: 'autumn2', season: 'autumn' },
  { id: 'autumn3', season: 'autumn' },
  { id: 'autumn4', season: 'autumn' },
  { id: 'moon2', season: 'autumn' },
  { id: 'moon3', season: 'autumn' },
  { id: 'newyear', season: 'newyear' },
  { id: 'newyear2', season: 'newyear' },
  { id: 'newyear3', season: 'newyear' },
  { id: 'snow', season: 'snow' },
  { id: 'snow2', season: 'snow' },
  { id: 'snow3', season: 'snow' },
  { id: 'valentine', season: 'valentine' },
  { id: 'valentine2', season: 'valentine' },
  { id: 'valentine3', season: 'valentine' },
  { id: 'hina', season: 'hina' },
  { id: 'hina2', season: 'hina' },
  { id: 'hina3', season: 'hina' },
  { id: 'sakura', season: 'sakura' },
  { id: 'sakura2', season: 'sakura' },
  { id: 'sakura3', season: 'sakura' },
  { id: 'kodomo', season: 'kodomo' },
  { id: 'kodomo2', season: 'kodomo' },
  { id: 'kodomo3', season: 'kodomo' },
  { id: 'tsuyu', season: 'tsuyu' },
  { id: 'tsuyu2', season: 'tsuyu' },
  { id: 'tsuyu3', season: 'tsuyu' },
  { id: 'tanabata', season: 'tanabata' },
  { id: 'tanabata2', season: 'tanabata' },
  { id: 'tanabata3', season: 'tanabata' },
  { id: 'summer', season: 'summer' },
  { id: 'summer2', season: 'summer' },
  { id: 'summer3', season: 'summer' },
  { id: 'halloween', season: 'halloween' },
  { id: 'halloween2', season: 'halloween' },
  { id: 'halloween3', season: 'halloween' },
  { id: 'yumekawa' },
  { id: 'celebrate' },
  { id: 'retro' },
];

const plain = THEMES.filter((theme) => !theme.season);
const seasonal = THEMES.filter((theme) => theme.season);

/**
 * Every value that a theme setting can hold: a theme's id, or a seasonal one with the plain one that takes over
 * outside its season, such as "xmas~dark".
 */
export const THEME_IDS: readonly string[] = [
  ...THEMES.map((theme) => theme.id),
  ...seasonal.flatMap((theme) => plain.map((base) => `${theme.id}~${base.id}`)),
];
