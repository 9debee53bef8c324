import { afterEach, expect, test, vi } from 'vitest';
import { createTestEvents, pickRandomGift } from './test-events.ts';

afterEach(() => vi.restoreAllMocks());

test('a test event has a viewer whom nobody takes for a real one', () => {
  vi.spyOn(Math, 'random').mockReturnValue(0.999);
  const gifts: unknown[] = [];
  const { makeTestEvent } = createTestEvents({ giftCatalog: { catalogGiftsForPicker: () => gifts } } as never);
  const viewer = { uniqueId: 'test:sample20', nickname: 'サンプルT', profilePictureUrl: '', __qvrTest: true };
  expect(makeTestEvent('follow')).toEqual(viewer);
  expect(makeTestEvent('like')).toEqual({ ...viewer, likeCount: 30 });
  expect(makeTestEvent('comment')).toEqual({ ...viewer, comment: expect.stringMatching(/^サンプルコメント\d+$/) });
  expect(makeTestEvent('gift')).toMatchObject({ ...viewer, giftName: 'Rose', diamondCount: 1, repeatCount: 1 });
  gifts.push({ name: 'Lion', coins: 29999 });
  expect(makeTestEvent('gift')).toMatchObject({ giftName: 'Lion', diamondCount: 29999 });
});

test('a test gift is drawn by the weight of its price, whatever prices there are', () => {
  const gift = (name: string, coins: unknown) => ({ name, coins });
  const drawnAt = (random: number, ...gifts: ReturnType<typeof gift>[]) => {
    vi.spyOn(Math, 'random').mockReturnValue(random);
    return pickRandomGift(gifts)?.name;
  };
  const both = [gift('Rose', 1), gift('', 50), gift('Castle', '5000')];
  expect([0, 0.88, 0.9, 0.999].map((random) => drawnAt(random, ...both))).toEqual(['Rose', 'Rose', 'Castle', 'Castle']);
  expect(drawnAt(0.6, gift('A', 0), gift('B', 'free'))).toBe('B');
  expect(drawnAt(0.5)).toBeUndefined();
});
