import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readConfig } from '../../../config.ts';
import { createYouTubeGiftCatalog, LEARNED_MAX } from './gift-catalog.ts';
import { REGIONS_MAX_KEYS, REGIONS_MAX_PER_KEY } from './gift-regions.ts';

const SHIPPED = {
  gifts: {
    Fireworks: { jewels: 500, image: 'https://pictures/fireworks.png', asset: 'fireworks' },
    Microphone: { jewels: 7, ambiguous: true },
    Cake: { jewels: 30, local: '/cake.png' },
    constructor: {},
  },
  byAsset: { mic_gold: { jewels: 900, name: 'Microphone', image: 'https://pictures/gold.png' }, fireworks: {} },
};

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'youtube-gifts-'));
  mkdirSync(join(folder, 'resources'));
  write('resources/youtube-gift-catalog.json', SHIPPED);
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const write = (name: string, content: object) => writeFileSync(join(folder, name), JSON.stringify(content));
const learned = () => JSON.parse(readFileSync(join(folder, 'youtube-gift-learned.json'), 'utf8')).gifts;
/** As after a start of the server. */
const open = () => createYouTubeGiftCatalog({ ...readConfig({ USER_DATA: folder }), PROGRAM_DIR: folder });

test('a price is known by the picture first, then by a name that stands for one gift only', () => {
  const { resolveJewels, imageOf, all } = open();
  expect(resolveJewels(' fireworks ')).toBe(500);
  expect(resolveJewels('Fireworks', 'MIC_GOLD')).toBe(900);
  expect(resolveJewels('Microphone', 'mic_gold')).toBe(900);
  for (const [name, picture] of [
    ['Microphone', 'mic_other'],
    ['Microphone'],
    ['Rocket'],
    ['constructor'],
    ['toString'],
  ]) {
    expect(resolveJewels(name ?? '', picture), name).toBeNull();
  }
  expect(all().map(({ jewels }) => jewels)).toEqual([500, null, 30, null]);
  // A known picture answers alone: the name's would show another gift.
  expect([imageOf('Fireworks'), imageOf('Fireworks', 'fireworks'), imageOf('Cake')]).toEqual([
    'https://pictures/fireworks.png',
    '',
    '/cake.png',
  ]);
});

test('what chats show is remembered once, without a price, and survives a restart', async () => {
  const catalog = open();
  const results = [
    catalog.learn(' Rocket ', 'rocket', 'https://pictures/rocket.png'),
    catalog.learn('rocket'),
    catalog.learn('Fireworks', 'other', 'https://pictures/other.png'),
    catalog.learn('Cake', 'cake', 'https://pictures/cake.png'),
    catalog.learn('__proto__'),
    catalog.learn('a'.repeat(61)),
    catalog.learn('two\nlines'),
  ];
  expect(catalog.all().at(-2)).toMatchObject({ name: 'Rocket', jewels: null, learned: true });
  expect(await Promise.all(results)).toEqual([
    { ok: true },
    { ok: false, why: '既に知っている' },
    { ok: false, why: '既に知っている' },
    { ok: true, filled: true, image: false, asset: true },
    { ok: true },
    { ok: false, why: '名前が使えない' },
    { ok: false, why: '名前が使えない' },
  ]);
  expect(Object.keys(learned())).toEqual(['Rocket', 'Cake', '__proto__']);

  const later = open();
  expect(later.all().map(({ name, jewels, asset }) => [name, jewels, asset])).toEqual([
    ['Fireworks', 500, 'fireworks'],
    ['Microphone', null, ''],
    ['Cake', 30, 'cake'],
    ['constructor', null, ''],
    ['Rocket', null, 'rocket'],
    ['__proto__', null, ''],
  ]);
  expect(later.learnedCount()).toBe(2);
});

test('a full file and one that cannot be written cost nothing but the memory of a restart', async () => {
  const gifts = Object.fromEntries(Array.from({ length: LEARNED_MAX }, (_, index) => [`Gift ${index}`, {}]));
  write('youtube-gift-learned.json', { gifts });
  const catalog = open();
  expect(await catalog.learn('Rocket')).toEqual({ ok: true });
  expect(catalog.all().at(-1)).toMatchObject({ name: 'Rocket', jewels: null });
  expect(learned()).toEqual(gifts);

  rmSync(join(folder, 'youtube-gift-learned.json'));
  mkdirSync(join(folder, 'youtube-gift-learned.json'));
  expect(await catalog.learn('Comet')).toEqual({ ok: true });
  expect(console.warn).toHaveBeenLastCalledWith(
    '[youtube-gift-catalog] ギフトを覚えられませんでした:',
    expect.any(String),
  );
});

test('without the shipped list there is one warning and no price', () => {
  writeFileSync(join(folder, 'resources/youtube-gift-catalog.json'), '{"gifts":{"Cake":');
  const catalog = open();
  expect(catalog.resolveJewels('Cake')).toBeNull();
  expect(catalog.all()).toEqual([]);
  expect(console.warn).toHaveBeenCalledOnce();
});

test('where a gift was seen is counted by picture and by name, and written once for many sightings', async () => {
  vi.useFakeTimers({ now: new Date('2026-09-20T20:00:00Z') });
  const catalog = open();
  expect(catalog.observeRegion('jp', { name: 'Fireworks' }, 3)).toEqual({
    ok: true,
    key: 'name:fireworks',
    region: 'JP',
  });
  for (const count of [0, -2, 'many', 25_000]) catalog.observeRegion('US', { name: 'Cake', asset: 'cake' }, count);
  catalog.observeRegion('TW', { name: 'Microphone', asset: 'mic_gold' });
  for (const region of ['JPN', 'J1', '']) expect(catalog.observeRegion(region, { name: 'Cake' }).ok).toBe(false);
  expect(catalog.observeRegion('JP', {}).ok).toBe(false);

  const seen = { last_seen: '2026-09-20T20:00:00.000Z', seen_count: 10_003 };
  expect(catalog.observationsSnapshot()).toMatchObject({ 'asset:cake': { US: seen }, 'name:cake': { US: seen } });
  expect(catalog.regionsOf('Microphone')).toEqual(['TW']);
  expect(catalog.regionCounts()).toEqual({ JP: 1, US: 1, TW: 1 });
  vi.advanceTimersByTime(5000);
  expect(open().observationsSnapshot()).toEqual(catalog.observationsSnapshot());
});

test('one region or one gift too many is refused whole', () => {
  const catalog = open();
  const code = (index: number) => String.fromCharCode(65 + Math.floor(index / 26), 65 + (index % 26));
  for (let index = 0; index < REGIONS_MAX_PER_KEY; index++) catalog.observeRegion(code(index), { name: 'Cake' });
  const before = catalog.observationsSnapshot();
  expect(catalog.observeRegion('ZZ', { name: 'Cake', asset: 'cake' }).ok).toBe(false);
  expect(catalog.observationsSnapshot()).toEqual(before);

  for (let index = 1; index < REGIONS_MAX_KEYS - 1; index++) catalog.observeRegion('JP', { name: `Gift ${index}` });
  expect(catalog.observeRegion('JP', { name: 'Rocket', asset: 'rocket' }).ok).toBe(false);
  expect(catalog.observeRegion('JP', { name: 'Rocket' }).ok).toBe(true);
  expect(catalog.regionKeyCount()).toBe(REGIONS_MAX_KEYS);
});
