import { expect, test } from 'vitest';
import type { SellerWork } from '../../../../../rules/editor/store-records.ts';
import { actionsFor, isBeingFixed, rowsOf, shareOf } from './own-works.ts';
import { shapeFault } from './photos.ts';

const work = (id: number, status: SellerWork['status'], replaces?: number): SellerWork => ({
  ...{ id, status, title: '', kind: 'overlay', price: 0, plan: 'once', platforms: [], statusLabel: '' },
  ...(replaces && { replaces }),
});

test('a version stands below the work that it is for, and no work is lost', () => {
  const works = [work(1, 'ok'), work(2, 'back', 1), work(3, 'waiting', 1), work(4, 'ok', 99), work(5, 'ng', 2)];
  const rows = rowsOf(works);
  expect(rows.map((row) => [row.work.id, ...row.fixes.map(({ id }) => id)])).toEqual([[1, 2, 3], [4], [5]]);
  expect(rows.map((row) => actionsFor(row.work, isBeingFixed(row)).join())).toEqual([
    'price,off',
    'price,off,replaces',
    'redo,remove',
  ]);
});

test('the creator gets as much of a price as the member site counts', () => {
  expect([165, 1000, Number.NaN].map(shareOf)).toEqual([
    { mine: 115, us: 50 },
    { mine: 700, us: 300 },
    { mine: 0, us: 0 },
  ]);
});

test.each([
  [{ width: 1920, height: 1100 }, undefined, null],
  [{ width: 1920, height: 1102 }, undefined, '写真は 16:9 の横長にしてください'],
  [{ width: 1280, height: 720 }, { width: 1920, height: 1080 }, '写真は1枚目と同じ大きさ（1920×1080）にしてください'],
])('a photo of %o beside %o', (size, first, fault) => {
  expect(shapeFault(size, first)).toBe(fault);
});
