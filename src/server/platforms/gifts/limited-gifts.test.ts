import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type PracticeSite, startPracticeSite } from '../../../../practice/site.ts';
import type { FlatEvent } from '../../../rules/live/flat-event.ts';
import { readConfig } from '../../config.ts';
import type { Services } from '../../services.ts';
import { createGiftCatalog, type GiftCatalog } from './index.ts';

let site: PracticeSite;
let USER_DATA: string;
let catalog: GiftCatalog;
const emitLog = vi.fn();

beforeEach(async () => {
  vi.clearAllMocks();
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  site = await startPracticeSite({ token: 'practice-token' });
  USER_DATA = mkdtempSync(join(tmpdir(), 'gifts-'));
  catalog = start();
});
afterEach(async () => {
  vi.restoreAllMocks();
  rmSync(USER_DATA, { recursive: true });
  await site.close();
});

function start(programDir?: string) {
  const config = readConfig({ USER_DATA, QVR_SITE_URL: site.url, AUTH_TOKEN: site.token });
  return createGiftCatalog({
    config: { ...config, PROGRAM_DIR: programDir ?? config.PROGRAM_DIR },
    db: { getSetting: () => null },
    emitters: { emitLog },
    log: { log() {} },
  } as unknown as Services);
}

const roomOf = (gifts: unknown) => ({ fetchAvailableGifts: async () => gifts });
const stored = (name: string) => JSON.parse(readFileSync(join(USER_DATA, name), 'utf8'));
const sent = (giftId: string, more: FlatEvent = {}): FlatEvent => ({ platform: 'tiktok', giftId, ...more });
const reports = () => site.requests.filter(({ path }) => path === '/api/catalog/contribute');

test("the room's gifts that the catalogue lacks are there until the next room brings its own", async () => {
  const cake = { id: 1, name: 'Cake ', diamond_count: 9, image: { url_list: ['https://a.example/cake.png'] } };
  const room = [
    { id: 5655, name: 'Rose', diamond_count: 1 },
    cake,
    { ...cake, name: 'Again' },
    { id: 2, name: 'Rose' },
  ];
  await catalog.mergeFetchedGifts(roomOf(room), 'me', 'local-user');
  expect(stored('gifts_ids.json')).toMatchObject({ count: 3, ids: { Rose: 5655, 'Cake ': 1, Again: 1 } });
  expect(stored('gifts_extra.json')).toMatchObject({
    count: 2,
    gifts: [
      { name: 'Cake ', coins: 9, img: 'https://a.example/cake.png', id: 1 },
      { name: 'Rose', img: '', id: 2 },
    ],
  });
  expect(emitLog.mock.calls).toEqual([['🎁 この配信の限定ギフト 2件をギフト一覧に追加しました', 'local-user']]);

  await catalog.mergeFetchedGifts(roomOf([]), 'me', 'local-user');
  await catalog.mergeFetchedGifts({ fetchAvailableGifts: () => Promise.reject(new Error('busy')) }, 'me', 'local-user');
  expect(catalog.loadGiftsExtra()).toHaveLength(2);
  expect(emitLog).toHaveBeenCalledTimes(2);
  await catalog.mergeFetchedGifts(roomOf(room.slice(0, 1)), 'me', 'local-user');
  expect(catalog.loadGiftsExtra()).toEqual([]);
});

test('without any catalogue, not every gift of the room counts as limited', async () => {
  await start(USER_DATA).mergeFetchedGifts(roomOf([{ id: 1, name: 'Cake' }]), 'me', 'local-user');
  expect(stored('gifts_ids.json').ids).toEqual({ Cake: 1 });
  expect(existsSync(join(USER_DATA, 'gifts_extra.json'))).toBe(false);
});

test('a gift that is on no list is learnt once and reaches every streamer with the next catalogue', async () => {
  await catalog.refresh('startup');
  await catalog.mergeFetchedGifts(roomOf([{ id: 5655, name: 'Rose' }]), 'me', 'local-user');
  const whale = { giftName: 'Whale', diamondCount: 2150, giftPictureUrl: 'https://a.example/whale.png' };
  for (let count = 0; count < 50; count++) catalog.learnUnknownGift(sent('6820', whale));
  catalog.learnUnknownGift(sent('99'));
  catalog.learnUnknownGift(sent('5655'));
  catalog.learnUnknownGift(sent('hell_yeah', { platform: 'kick' }));
  catalog.learnUnknownGift({ giftName: 'Test send' });

  await vi.waitFor(() => expect(reports()).toHaveLength(2));
  const gift = { id: '6820', name: 'Whale', coins: 2150, img: 'https://a.example/whale.png' };
  const nameless = { id: '99', name: 'gift-99', coins: 0, img: '' };
  expect(stored('gifts_extra.json')).toMatchObject({ count: 2, gifts: [gift, nameless] });
  expect(reports().map(({ body }) => body)).toEqual(expect.arrayContaining([{ gift }, { gift: nameless }]));
  await catalog.refresh('connect');
  expect(catalog.loadGiftsMap().get('Whale')).toMatchObject({ coins: 2150, id: 6820 });

  // The next room's list drops it, so it is learnt anew.
  await catalog.mergeFetchedGifts(roomOf([{ id: 5655, name: 'Rose' }]), 'me', 'local-user');
  catalog.learnUnknownGift(sent('6820', whale));
  await vi.waitFor(() => expect(catalog.loadGiftsExtra()).toEqual([gift]));
});

test("YouTube's gifts come from the site, and one without a price is last until somebody knows it", async () => {
  // Until then it is the list that ships with the program.
  expect(catalog.youTubeGiftsForPicker()[0]).toEqual({
    id: null,
    key: 'Fireworks',
    name: 'Fireworks',
    coins: null,
    img: '',
    unknownPrice: true,
  });
  await catalog.refreshYouTubeCatalog('picker');
  await catalog.refreshYouTubeCatalog('picker');
  expect(site.requests).toHaveLength(1);
  expect(catalog.youTubeGiftsForPicker()[0]).toMatchObject({ id: null, key: 'Heart', coins: 1, unknownPrice: false });

  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const name of ['Aurora', 'Aurora', '']) catalog.contributeYouTubeGift({ name });
  vi.useRealTimers();
  await vi.waitFor(() => expect(site.requests).toHaveLength(2));
  await catalog.refreshYouTubeCatalog('force');
  expect(catalog.youTubeGiftsForPicker().at(-1)).toMatchObject({ name: 'Aurora', coins: null, unknownPrice: true });
});
