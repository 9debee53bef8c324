/** What the member site's makers point out, edited by hand. Days are days in Japan, both included. */
export interface SeasonNews {
  from?: string;
  until?: string;
  /** In place of days: it shows while this look is in season. */
  theme?: string;
  /** Before everything else. */
  first?: true;
  name: string;
  /** Paths at the member site. The pictures hold words of their own. */
  img: string;
  imgEn?: string;
  /** What it leads to: an overlay, a game by its card's name, the live monitor, or a page of the site. */
  ov?: string;
  game?: string;
  live?: true;
  href?: string;
}

/** Of the newest news in this program. Until the streamer has looked at them, it starts at home. */
export const NEWS_ID = '2026-08-22-1';

const PICTURES = '/guide/pickup/';

// biome-ignore format: a line for each.
export const HOME_SEASON_NEWS: readonly SeasonNews[] = [
  { theme: 'autumn', name: '秋のテーマ 11月だけ 秋の配信に', img: '/guide/autumn-themes/hero.webp', href: '/guide/autumn-themes/' },
  { from: '2026-12-16', until: '2026-12-30', first: true, name: '誕生日カウントダウン 新登場 0時に風船と花火', img: `${PICTURES}birthday.webp`, imgEn: `${PICTURES}birthday-en.webp`, ov: 'kit-birthday' },
  { from: '2026-12-13', until: '2026-12-27', first: true, name: 'Pavlok 新登場 ギフトで振動・電気', img: `${PICTURES}pavlok.webp`, imgEn: `${PICTURES}pavlok-en.webp`, href: '/guide/pavlok/' },
  { from: '2026-12-12', until: '2026-12-31', first: true, name: '年越しカウントダウン 新登場 0時まで数える', img: `${PICTURES}newyear.webp`, imgEn: `${PICTURES}newyear-en.webp`, ov: 'kit-newyear' },
  { from: '2026-12-08', until: '2026-12-22', first: true, name: '時計 新登場 5つの形から選べる', img: `${PICTURES}clock.webp`, imgEn: `${PICTURES}clock-en.webp`, ov: 'kit-clock' },
  { from: '2026-12-06', until: '2027-01-10', first: true, name: '福袋 新登場 ギフトで開けよう', img: `${PICTURES}fukubukuro.webp`, imgEn: `${PICTURES}fukubukuro-en.webp`, ov: 'kit-fukubukuro' },
  { from: '2026-12-04', until: '2026-12-18', first: true, name: 'ちんあなご 新登場 コメント・いいね・ギフトで砂からひょっこり', img: `${PICTURES}tinanago.webp?2`, imgEn: `${PICTURES}tinanago-en.webp?2`, ov: 'kit-tinanago' },
  { from: '2026-12-03', until: '2026-12-17', first: true, name: 'チンチロ 新登場 ギフトとコメントで振る', img: `${PICTURES}chinchiro.webp`, imgEn: `${PICTURES}chinchiro-en.webp`, ov: 'kit-chinchiro' },
  { from: '2026-12-01', until: '2026-12-15', first: true, name: 'ガチャ 新登場 ギフトとコメントで回す', img: `${PICTURES}gacha.webp`, imgEn: `${PICTURES}gacha-en.webp`, ov: 'kit-gacha' },
  { from: '2026-11-29', until: '2026-12-13', first: true, name: 'ライブモニター 新登場 コメント・ギフト・初見さんをひと目で', img: `${PICTURES}live-monitor.webp?v=2`, live: true },
  { from: '2026-11-30', until: '2026-12-26', first: true, name: 'クリスマスツリー 新登場 ギフトでツリーを飾ろう', img: `${PICTURES}xmas-tree.webp`, imgEn: `${PICTURES}xmas-tree-en.webp`, ov: 'kit-xmas-tree' },
  { from: '2026-11-29', until: '2026-12-13', first: true, name: 'Corvimesh 新登場 ギフトの山を掘って Corvimesh を探せ', img: `${PICTURES}corvimesh.webp`, game: 'Corvimesh' },
  { from: '2026-11-26', until: '2026-12-10', first: true, name: 'ガラガラ 新登場 賞を自由に決められる', img: `${PICTURES}garagara.webp`, ov: 'kit-garagara' },
  { from: '2026-11-23', until: '2026-12-07', first: true, name: 'SandpourLite 新機能 連打の速さ MAXで一気に埋める', img: `${PICTURES}sandpour-speed.webp`, game: 'Minecraft SandpourLite' },
  { from: '2026-11-22', until: '2026-12-06', first: true, name: 'おみくじ 新登場 ギフトで運だめし', img: `${PICTURES}omikuji.webp`, ov: 'kit-omikuji' },
  { from: '2026-11-23', until: '2026-12-07', first: true, name: 'おみくじ（木の箱） 新登場 デザインが選べる', img: `${PICTURES}omikuji-box.webp`, ov: 'kit-omikuji-box' },
];

/** "ガチャ 新登場 ギフトとコメントで回す" is the gacha. */
export const shortNameOf = (name: string) => name.replace(/ (新登場|新機能).*/, '');

/** The overlays that most streamers use. */
export const HOME_HOT_OV: readonly string[] = [
  'kit-xmas-tree',
  'gallery',
  'roulette-wheel',
  'kit-gacha',
  'kit-garagara',
  'kit-top-gift',
];

/** Games by their cards' names: those that are pointed out first, and those that most streamers play. */
export const HOME_PICK_FIRST: readonly string[] = ['Minecraft SandpourLite', 'Talvessa', 'Drummick'];
export const HOME_HOT_GAMES: readonly string[] = [
  'Minecraft SandpourLite',
  'Drummick',
  'Minecraft サバイバル',
  'Quakefold',
  'Talvessa',
  'Minecraft Sandpour',
];

/** Overlays for these days, each with what is said about it. */
export const SEASON_OVERLAYS: readonly (Pick<SeasonNews, 'from' | 'until' | 'img' | 'imgEn'> & {
  ov: string;
  sub: string;
})[] = [
  {
    ov: 'kit-xmas-tree',
    from: '2026-11-30',
    until: '2026-12-26',
    img: `${PICTURES}xmas-tree.webp`,
    imgEn: `${PICTURES}xmas-tree-en.webp`,
    sub: '12/26 まで',
  },
];

/** `today`: the day in Japan. */
export function isInDays({ from = '', until = '9' }: Pick<SeasonNews, 'from' | 'until'>, today: string): boolean {
  return from <= today && today <= until;
}
