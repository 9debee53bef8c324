import { expect, test } from 'vitest';
import { sizeText, storageMeter } from './storage-size.ts';

test.each([
  [0, '0MB'],
  [500, '1KB'],
  [1.5 * 1024 ** 2, '1.5MB'],
  [2 * 1024 ** 3, '2GB'],
])('%i bytes are written %s', (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});

test.each([
  [0, { percent: 0, shown: 0, level: 'fine' }],
  [1, { percent: 0, shown: 2, level: 'fine' }],
  [794, { percent: 79, shown: 79, level: 'fine' }],
  [800, { percent: 80, shown: 80, level: 'warn' }],
  [950, { percent: 95, shown: 95, level: 'full' }],
  [2000, { percent: 100, shown: 100, level: 'full' }],
])('%i of 1000', (usedBytes, meter) => {
  expect(storageMeter({ ok: true, quotaBytes: 1000, usedBytes })).toEqual(meter);
});

test('without a quota nothing is said', () => {
  expect(storageMeter({ ok: true, usedBytes: 5 })).toBeNull();
  expect(storageMeter({ quotaBytes: 5 })).toBeNull();
});
