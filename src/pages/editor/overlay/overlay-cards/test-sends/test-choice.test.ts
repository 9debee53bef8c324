import { expect, test } from 'vitest';
import type { CardField, CardTest } from '../../../../../rules/overlay/card-definition.ts';
import { ovById } from '../../../../../rules/overlay/catalogue/shelves.ts';
import {
  choiceIn,
  choiceText,
  ignoresSubscriptions,
  offersOf,
  sitesFor,
  type Tested,
  testBody,
  testNote,
} from './test-choice.ts';

const FIELDS: readonly CardField[] = [
  { k: 'full', def: 300 },
  { k: 'special', type: 'gift', def: '' },
  { k: 'trigSub', type: 'bool', def: false },
];
const TESTS: readonly CardTest[] = [{ label: '小' }, { label: '満タン', short: '満', coinsFrom: 'full' }];
const card = (id: string, more: Partial<Tested> = {}): Tested => {
  const kind = ovById(id);
  if (!kind) throw new Error(id);
  return { kind, fields: FIELDS, values: {}, tests: TESTS, ...more };
};
const chosen = () => ({ name: 'Rose', coins: 1, id: 5655 });

test('a test sends what was chosen, in the look of the site', () => {
  const jar = card('jar', { values: { full: '', special: 'Rose' } });
  const [, filling = {}] = TESTS;
  expect(testBody(jar, 'youtube', filling, chosen)).toEqual({
    kind: 'gift',
    target: 'jar',
    platform: 'youtube',
    wantCoins: 300,
    giftName: 'Rose',
    giftCoins: 1,
    giftId: 5655,
  });
  expect(testNote(filling, jar, 'youtube')).toBe('300ジュエル以上');
  expect(testBody(card('jar'), 'tiktok', null, chosen)).toEqual({ kind: 'gift', target: 'jar' });
  expect(testBody(card('kit-tinanago'), 'kick', null, () => undefined)).toEqual({
    kind: 'comment',
    target: 'kit-tinanago',
  });
  expect([sitesFor(jar, ['youtube', 'kick']), sitesFor(card('goal-follow'), ['youtube'])]).toEqual([
    ['youtube', 'kick'],
    ['tiktok'],
  ]);
});

test('a choice that the overlay no longer has falls back to the ordinary gift', () => {
  const jar = card('jar');
  expect(choiceText(choiceIn({ jar: { m: 'gift', k: 1 } }, jar), jar)).toBe('満');
  expect(choiceIn({ jar: { m: 'gift', k: 7 } }, jar)).toEqual({ m: 'gift', k: null });
  expect(choiceIn({ jar: { m: 'both', k: 1 } }, jar)).toEqual({ m: 'both', k: null });
  expect(choiceIn('nonsense', jar)).toEqual({ m: 'gift', k: null });
});

test('subscriptions are offered where they set something in motion, and where a setting could', () => {
  expect(offersOf(card('comment-flow', { tests: [], fields: [] }))).toEqual({ gifts: false, subs: true });
  expect(offersOf(card('gallery', { fields: [] }))).toEqual({ gifts: true, subs: false });
  expect(offersOf(card('gallery'))).toEqual({ gifts: true, subs: true });
  expect([ignoresSubscriptions(card('jar')), ignoresSubscriptions(card('jar', { values: { trigSub: true } }))]).toEqual(
    [true, false],
  );
  expect(ignoresSubscriptions(card('jar', { fields: [] }))).toBe(false);
});
