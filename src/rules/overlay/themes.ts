import { dayInJapan } from '../days.ts';

/** From when to when, month and day in Japan, both days included. One may run over the new year. */
export const SEASONS = {
  xmas: { from: '12-01', to: '12-26' },
  autumn: { from: '11-01', to: '11-30' },
  newyear: { from: '12-27', to: '01-15' },
  snow: { from: '01-16', to: '01-31' },
  valentine: { from: '02-01', to: '02-14' },
  hina: { from: '02-15', to: '03-03' },
  sakura: { from: '03-04', to: '04-15' },
  kodomo: { from: '04-16', to: '05-05' },
  tsuyu: { from: '06-01', to: '06-24' },
  tanabata: { from: '06-25', to: '07-07' },
  summer: { from: '07-08', to: '08-31' },
  halloween: { from: '10-01', to: '10-31' },
} as const;
type Season = keyof typeof SEASONS;

/** The looks that overlays share, in the order in which they are offered. Those with a season are drawn only during it. */
export const THEMES: readonly { id: string; label: string; season?: Season }[] = [
  { id: 'standard', label: 'スタンダード' },
  { id: 'dark', label: 'ダーク' },
  { id: 'glass', label: 'ガラス' },
  { id: 'neon', label: 'ネオン' },
  { id: 'cute', label: 'キュート' },
  { id: 'xmas', label: 'クリスマス（リース）', season: 'xmas' },
  { id: 'xmas2', label: 'クリスマス（雪の夜）', season: 'xmas' },
  { id: 'xmas3', label: 'クリスマス（キャンディ）', season: 'xmas' },
  { id: 'autumn', label: '秋（もみじ）', season: 'autumn' },
  { id: 'autumn2', label: '秋（いちょう並木）', season: 'autumn' },
  { id: 'autumn3', label: '秋（どんぐりときのこ）', season: 'autumn' },
  { id: 'autumn4', label: '秋（夕焼け）', season: 'autumn' },
  { id: 'moon2', label: '秋（月うさぎと団子）', season: 'autumn' },
  { id: 'moon3', label: '秋（すすき）', season: 'autumn' },
  { id: 'newyear', label: 'お正月（初日の出）', season: 'newyear' },
  { id: 'newyear2', label: 'お正月（南天）', season: 'newyear' },
  { id: 'newyear3', label: 'お正月（和紙）', season: 'newyear' },
  { id: 'snow', label: '雪（かまくら）', season: 'snow' },
  { id: 'snow2', label: '雪（結晶）', season: 'snow' },
  { id: 'snow3', label: '雪（雪だるま）', season: 'snow' },
  { id: 'valentine', label: 'バレンタイン（チョコ）', season: 'valentine' },
  { id: 'valentine2', label: 'バレンタイン（バラ）', season: 'valentine' },
  { id: 'valentine3', label: 'バレンタイン（赤いリボン）', season: 'valentine' },
  { id: 'hina', label: 'ひな祭り（桃の花）', season: 'hina' },
  { id: 'hina2', label: 'ひな祭り（ひなあられ）', season: 'hina' },
  { id: 'hina3', label: 'ひな祭り（ひな人形）', season: 'hina' },
  { id: 'sakura', label: '桜（青空）', season: 'sakura' },
  { id: 'sakura2', label: '桜（夜）', season: 'sakura' },
  { id: 'sakura3', label: '桜（花見団子）', season: 'sakura' },
  { id: 'kodomo', label: 'こどもの日（こいのぼり）', season: 'kodomo' },
  { id: 'kodomo2', label: 'こどもの日（かぶと）', season: 'kodomo' },
  { id: 'kodomo3', label: 'こどもの日（柏餅）', season: 'kodomo' },
  { id: 'tsuyu', label: '梅雨（てるてる坊主）', season: 'tsuyu' },
  { id: 'tsuyu2', label: '梅雨（あじさい）', season: 'tsuyu' },
  { id: 'tsuyu3', label: '梅雨（花しょうぶ）', season: 'tsuyu' },
  { id: 'tanabata', label: '七夕（天の川）', season: 'tanabata' },
  { id: 'tanabata2', label: '七夕（笹と短冊）', season: 'tanabata' },
  { id: 'tanabata3', label: '七夕（星空）', season: 'tanabata' },
  { id: 'summer', label: '夏（ひまわり）', season: 'summer' },
  { id: 'summer2', label: '夏（かき氷）', season: 'summer' },
  { id: 'summer3', label: '夏（縁日）', season: 'summer' },
  { id: 'halloween', label: 'ハロウィン（かぼちゃ）', season: 'halloween' },
  { id: 'halloween2', label: 'ハロウィン（おばけ）', season: 'halloween' },
  { id: 'halloween3', label: 'ハロウィン（夜）', season: 'halloween' },
  { id: 'yumekawa', label: 'ゆめかわ' },
  { id: 'celebrate', label: 'お祝い' },
  { id: 'retro', label: 'レトロゲーム' },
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

/** By the day in Japan. One without a season always is. */
export function inSeason(id: string, now: number): boolean {
  const season = THEMES.find((theme) => theme.id === id)?.season;
  if (!season) return true;
  const { from, to } = SEASONS[season];
  const today = dayInJapan(now).slice(5);
  return from <= to ? from <= today && today <= to : from <= today || today <= to;
}
