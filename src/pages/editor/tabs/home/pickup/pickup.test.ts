import { expect, test, vi } from 'vitest';
import type { GameCard } from '../../../sets/games/index.ts';

vi.stubGlobal('window', {});
vi.stubGlobal('STUDIO_ME', {});
const { homePickup, shortName } = await import('./pickup.ts');
const { keyOf, wayOf } = await import('./keys.ts');

const card = (name: string, added = '2025-01-01') =>
  ({
    key: name,
    name,
    where: 'pc',
    catchText: '',
    desc: '',
    cover: null,
    icon: null,
    tpls: [{ id: name, name, template: { id: 1, name, created_at: added } }],
  }) as unknown as GameCard;
const ALL = ['Minecraft SandpourLite', 'Talvessa', 'Drummick', 'Quakefold', 'Selvedge'].map((name) => card(name));

function slidesOn(time: string, { cards = ALL, popularity = {} as Record<string, number>, isJapanese = true } = {}) {
  return homePickup({ cards, popularity, isJapanese, now: Date.parse(time) });
}
const titles = (slides: ReturnType<typeof slidesOn>) =>
  slides.map(({ title, tag }) => `${title.split(' 新')[0]}${tag}`);

test('what is announced comes first, whatever its number, and the games after it', () => {
  const slides = titles(slidesOn('2026-12-16T03:00:00Z', { popularity: { Quakefold: 3 } }));
  expect(slides.slice(0, 2)).toEqual(['誕生日カウントダウン', 'Pavlok']);
  expect(slides.slice(8)).toEqual(['Minecraft SandpourLiteNEW', 'TalvessaNEW', 'DrummickNEW']);
});

test('in a quiet month the season stands after the pinned games, and a popular one fills the rest', () => {
  const popularity = { Selvedge: 12, Quakefold: 9, Talvessa: 30 };
  const slides = slidesOn('2026-11-15T03:00:00Z', { popularity });
  expect(titles(slides)).toEqual([
    'Minecraft SandpourLiteNEW',
    'TalvessaNEW',
    'DrummickNEW',
    '秋のテーマ 11月だけ 秋の配信に',
    'Selvedge人気 2位',
  ]);
  expect(slides[4]?.chips).toEqual(['PCアプリで動く', '12 人が使用中']);
});

test('a game that is announced is there once, and only if it can be played', () => {
  const slides = slidesOn('2026-12-01T03:00:00Z');
  expect(slides.filter(({ way }) => 'key' in way && way.key === 'Minecraft SandpourLite')).toMatchObject([
    { isPlain: true },
  ]);
  expect(titles(slides).join()).not.toContain('Corvimesh');
  // By then it is the 14th in Japan.
  expect(titles(slidesOn('2026-12-13T16:00:00Z')).join()).not.toContain('ライブモニター');
});

test('a new game leads, and other languages get the pictures that are made for them', () => {
  const cards = [card('Old'), card('Fresh', '2026-02-20 12:00:00')];
  expect(titles(slidesOn('2026-03-01T03:00:00Z', { cards, popularity: { Old: 2 } }))).toEqual([
    'FreshNEW',
    'Old人気 1位',
  ]);
  const [birthday] = slidesOn('2026-12-30T03:00:00Z', { isJapanese: false });
  expect(birthday?.picture).toEqual({ path: '/guide/pickup/birthday-en.webp' });
  expect(shortName({ title: 'ガチャ 新登場 ギフトとコメントで回す' })).toBe('ガチャ');
});

test.each([
  ['ov:play:kit-gacha', { to: 'overlay', id: 'kit-gacha' }],
  ['site:/guide/pavlok/', { to: 'page', path: '/guide/pavlok/' }],
  ['live:', { to: 'live monitor' }],
  ['web:counter', { to: 'game', key: 'web:counter' }],
] as const)('pages beside the editor write %s', (key, way) => {
  expect(keyOf(way)).toBe(key);
  expect(wayOf(key)).toEqual(way);
});
