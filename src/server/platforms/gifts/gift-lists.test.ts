import { expect, test } from 'vitest';
import type { Services } from '../../services.ts';
import type { MasterCatalog } from './catalog-client.ts';
import { createGiftLists, giftImgKey, mergeCatalogIntoBase } from './gift-lists.ts';

const picture = (key: string, host = 'a') => `https://${host}.example/img/${key}.png~tplv-obj.webp?x=1`;

/** Id, name, coins, picture, regions. */
type Row = [id: string, name: string, coins: number, img: string, regions: string, more?: object];
function catalogOf(...rows: Row[]): MasterCatalog {
  const each = <Value>(value: (row: Row) => Value) => Object.fromEntries(rows.map((row) => [row[0], value(row)]));
  return {
    version: 1,
    gifts: each(([, , coins, image_url, , more]) => ({ coins, image_url, ...more })),
    names: each(([, name]) => ({ JP: name, US: `${name} (US)` })),
    observations: each(([, , , , regions]) =>
      Object.fromEntries(regions.split(' ').flatMap((r) => (r ? [[r, 1]] : []))),
    ),
    fetchedAt: null,
  };
}

function listsOf(catalog: MasterCatalog | null) {
  const shown = { catalog, region: 'JP' };
  const db = { getSetting: () => shown.region };
  return { shown, ...createGiftLists({ db } as unknown as Services, { getCatalog: () => shown.catalog }) };
}

const rose = [
  ['8000', 'Rose', 1, picture('rose', 'b'), 'US GB'],
  ['5655', ' Rose ', 1, picture('rose'), 'JP'],
  ['7934', 'Rose', 1, picture('rose', 'c'), 'KR US'],
] satisfies Row[];

test('the picker shows a gift once with all its ids, and what only looks like it apart', () => {
  const { catalogGiftsForPicker } = listsOf(
    catalogOf(
      ...rose,
      ['1', 'Rose', 1, picture('other'), 'JP'],
      ['2', 'Bare', 5, 'https://a.example/bare.png', 'JP'],
      ['3', 'Bare', 5, 'https://a.example/bare.png', 'JP'],
      ['4', 'Mine', 5, '', 'JP', { is_community: true }],
      ['5', 'Pack', 5, '', 'JP', { is_pack: true }],
      ['6', 'Unseen', 5, '', ''],
    ),
  );
  expect(catalogGiftsForPicker()).toEqual([
    { name: 'Rose', coins: 1, img: picture('other'), id: 1, regions: ['JP'], giftIds: [1] },
    {
      name: 'Rose',
      coins: 1,
      img: picture('rose', 'c'),
      id: 7934,
      regions: ['JP', 'KR', 'US', 'GB'],
      giftIds: [5655, 7934, 8000],
    },
    expect.objectContaining({ name: 'Bare', giftIds: [2] }),
    expect.objectContaining({ name: 'Bare', giftIds: [3] }),
  ]);
  expect(catalogGiftsForPicker('US')[0]?.name).toBe('Rose (US)');
  expect(listsOf(null).catalogGiftsForPicker()).toEqual([]);
});

test('a gift of the own lives takes the place of its entry, with the ids of all regions', () => {
  const { catalogGiftsForPicker } = listsOf(
    catalogOf(...rose, ['1', 'Rose', 1, picture('other'), 'JP'], ['2', 'Cake', 5, '', 'JP']),
  );
  const base = catalogGiftsForPicker();
  const merged = (...extras: object[]) =>
    mergeCatalogIntoBase(base, extras as never).map(({ name, id, giftIds }) => [name, id, giftIds]);
  const [other, cake] = [
    ['Rose', 1, [1]],
    ['Cake', 2, [2]],
  ];

  expect(merged({ id: '5655', name: ' Rose ', img: picture('rose', 'z') })).toEqual([
    other,
    cake,
    ['Rose', '5655', [5655, 7934, 8000]],
  ]);
  // Another id of the same gift is no second gift, even when the catalogue doesn't know that id.
  expect(
    merged({ id: '9000', name: 'Rosa', img: picture('rose') }, { id: 8001, name: 'Rosa ', img: picture('rose') }),
  ).toEqual([other, cake, ['Rosa', '9000', [9000, 8001, 5655, 7934, 8000]]]);
  expect(merged({ id: 2, name: 'Kuchen' }, { id: 9, name: 'Rose' }, { id: 10, name: 'New' })).toEqual([
    other,
    ['Rose', 7934, [5655, 7934, 8000]],
    ['Kuchen', 2, undefined],
    ['New', 10, undefined],
  ]);
});

test('names and pictures are worked out once for each catalogue', () => {
  const { shown, loadGiftsMap, loadGiftImgById } = listsOf(
    catalogOf(...rose, ['1', 'Mine', 5, picture('mine'), '', { is_community: true }], ['2', 'Unseen', 7, '', '']),
  );
  const names = loadGiftsMap();
  expect([...names.values()]).toEqual([
    { name: 'Unseen', coins: 7, img: '', id: 2 },
    { name: 'Rose', coins: 1, img: picture('rose'), id: 5655 },
  ]);
  expect([...loadGiftImgById().keys()]).toEqual(['1', '5655', '7934', '8000']);
  expect(loadGiftsMap()).toBe(names);
  shown.catalog = catalogOf(['3', 'Cake', 1, '', '']);
  expect([...loadGiftsMap().keys()]).toEqual(['Cake']);
  shown.catalog = null;
  expect(loadGiftsMap().size + loadGiftImgById().size).toBe(0);
});

test.each([
  ['https://p16.example/img/webcast-va/abc~tplv-obj.png', 'abc'],
  ['https://p19.example/webcast-va/resource/abc.png~tplv-obj.webp?a=b', 'abc'],
  ['https://p16.example/abc.png', null],
  [undefined, null],
])('the picture %s has the key %s', (address, key) => {
  expect(giftImgKey(address)).toBe(key);
});
