/*
 * Checks which rules an event sets off, and the helpers that prepare names and keys for that
 * decision. Most cases are table rows of rule settings, event data and the expected answer, sent
 * through `matchesTrigger` with the same trigger type on both sides. `matchActions` is tested
 * where a list matters: a rule picked by its id, and a comment that must first be translated to
 * its trigger type. The last tests cover gift names and follower keys.
 */
import { expect, test } from 'vitest';
import type { TriggerSettings } from '../records.ts';
import type { TriggerData } from './trigger-data.ts';
import {
  followerKey,
  matchActions,
  matchesTrigger,
  normalizeGiftName,
  pickGiftName,
  triggerTypeOf,
} from './triggers.ts';

/**
 * The id counts only when an event names the one rule that may fire; elsewhere the default will
 * do.
 */
const rule = (triggerType: string, triggerData: TriggerSettings | null, id = 1) => ({ id, triggerType, triggerData });

/**
 * The id is text here while most rules below store a number: both sides are turned into numbers
 * before they are compared.
 */
const rose = { giftName: 'Rose', giftId: '5655', diamondCount: 1, platform: 'tiktok' };
/**
 * Without `coinMode` a coin rule looks at the price of one gift, and without `coinSource` it
 * counts TikTok coins.
 */
const coins = { giftMode: 'coin' };
const bySource = (coinSource: string) => ({ ...coins, coinSource });

// The first rows decide by id or name, the next by price, the last by the source of the coins. A
// text id such as "bits" reads as NaN, so it fails even a rule with the same text, while a rule
// without an id still falls back to the name. Prices are per gift: ten gifts at 50 stay below a
// minimum of 100. An unknown source in a rule counts as TikTok, and so does an event without a
// platform.
test.each<[string, TriggerSettings | null, TriggerData, boolean]>([
  ['the same id, number and text', { giftId: 5655 }, rose, true],
  ['another id in spite of the same name', { giftId: 5, giftName: 'Rose' }, rose, false],
  ['the name where the event has no id', { giftId: 5, giftName: 'Rose' }, { giftName: 'Rose', giftId: null }, true],
  ['one of several ids', { giftIds: ['1', 5655], giftId: 3 }, rose, true],
  ['the single id beside several', { giftIds: [1, 2], giftId: 5655 }, rose, false],
  ['the single id beside none', { giftIds: [], giftId: 5655 }, rose, true],
  ['text ids on both sides', { giftId: 'bits', giftName: 'Bits' }, { giftId: 'bits', giftName: 'Bits' }, false],
  ['a text id against a rule without one', { giftName: 'Bits' }, { giftId: 'bits', giftName: 'Bits' }, true],
  ['an emptied id', { giftId: '', giftName: 'Rose' }, rose, true],
  ['stray spaces in the stored name', { giftName: ' Rose\n' }, rose, true],
  ['another letter case', { giftName: 'rose' }, rose, false],
  ['no name at all', {}, { giftName: '' }, false],
  ['no settings', null, rose, false],

  ['any price', coins, rose, true],
  ['the lower bound itself', { ...coins, min: '100', max: 999 }, { diamondCount: 100 }, true],
  ['the upper bound itself', { ...coins, min: '100', max: 999 }, { diamondCount: 999 }, true],
  ['below the range', { ...coins, min: '100', max: 999 }, { diamondCount: 99 }, false],
  ['above the range', { ...coins, min: '100', max: 999 }, { diamondCount: 1000 }, false],
  ['ten cheap gifts at once', { ...coins, min: 100 }, { diamondCount: 50, giftCount: 10 }, false],
  ['emptied bounds', { ...coins, min: '', max: '' }, { diamondCount: 50 }, true],
  ['unreadable bounds', { ...coins, min: 'x', max: 'x' }, { diamondCount: 50 }, true],
  ['no price against a least one', { ...coins, min: 1 }, { giftName: 'Rose' }, false],
  ['the coin total', { ...coins, coinMode: 'cumulative', threshold: 1 }, rose, false],

  ['Twitch for TikTok coins', coins, { platform: 'twitch' }, false],
  ['Twitch for bits', bySource('bits'), { platform: 'twitch' }, true],
  ['a super chat', bySource('superchat'), { platform: 'youtube', giftName: 'スーパーチャット' }, true],
  ['a super chat for TikTok coins', coins, { platform: 'youtube', giftName: 'スーパーチャット' }, false],
  ['a YouTube gift for super chats', bySource('superchat'), { platform: 'youtube', giftName: 'Rose' }, false],
  ['Kick for an unknown source', bySource('kick'), { platform: 'kick' }, false],
  ['TikTok for an unknown source', bySource('kick'), { platform: '' }, true],
])('gift: %s', (_case, settings, event, fires) => {
  expect(matchesTrigger(rule('gift', settings), 'gift', event)).toBe(fires);
});

test('a coin total that is reached fires its own rule alone', () => {
  const total = rule('gift', { ...coins, coinMode: 'cumulative' }, 7);
  // Without the coin id, the rose would fire rules 6 and 8, by name and by price, and not rule 7.
  // With it, the answer turns round.
  const rules = [rule('gift', { giftName: 'Rose' }, 6), total, rule('gift', coins, 8)];
  expect(matchActions(rules, 'gift', { ...rose, __coinFireActionId: 7 })).toEqual([total]);
});

// Totals fire when they pass a multiple of the count: from 95 to 105 the hundreds go from 0 to 1,
// from 100 to 199 they stay at 1. A count of 0 acts as 1. For follows, the number of new followers
// goes before the overall total: 3 new ones fire a count of 3 although the total goes from 3 to 4.
// With no counters at all, the event stands for one follow, enough for a count of 1 but not of 2.
test.each<[string, TriggerSettings, TriggerData, boolean]>([
  ['like', { mode: 'total', count: 100 }, { likePrevTotal: 95, likeCurTotal: 105 }, true],
  ['like', { mode: 'total', count: '100' }, { likePrevTotal: 100, likeCurTotal: 199 }, false],
  ['like', { mode: 'total', count: 0 }, { likePrevTotal: 1, likeCurTotal: 2 }, true],
  ['like', { mode: 'per_user', count: 15 }, { likePrevUser: 10, likeCurUser: 15, likeCurTotal: 1 }, true],
  ['like', { mode: 'per_user', count: 10 }, { likePrevUser: 10, likeCurUser: 15, likeCurTotal: 99 }, false],
  ['like', { count: 1 }, { likeCurTotal: 5 }, false],

  ['follow', { count: 1 }, { followSeenStream: true, followNewStream: 1 }, false],
  ['follow', { count: 3 }, { followNewStream: 3, followCurTotal: 4, followPrevTotal: 3 }, true],
  ['follow', { count: 3 }, { followNewStream: 4, followCurTotal: 3, followPrevTotal: 2 }, false],
  [
    'follow',
    { count: 3, followRepeat: 'every' },
    { followSeenStream: true, followCurTotal: 3, followPrevTotal: 2 },
    true,
  ],
  ['follow', { followRepeat: 'forever' }, { followSeenEver: true, followNewEver: 1 }, false],
  ['follow', { followRepeat: 'forever' }, { followSeenStream: true, followNewEver: 1 }, true],
  ['follow', { count: 1 }, {}, true],
  ['follow', { count: 2 }, {}, false],

  ['subscribe', {}, { subCount: 1 }, true],
  ['subscribe', { mode: 'each' }, { subCount: 0 }, false],
  ['subscribe', { mode: 'total', count: 5 }, { subCount: 5, subPrevTotal: 4, subCurTotal: 9 }, true],
  ['subscribe', { mode: 'total', count: 1 }, { subCount: 5 }, false],

  ['chat', { mode: 'keyword', keyword: 'gg' }, { comment: 'ggez' }, true],
  ['chat', { mode: 'keyword', keyword: 'gg' }, { comment: 'GG' }, false],
  ['chat', { mode: 'keyword', keyword: 7 }, { comment: '777' }, true],
  ['chat', { mode: 'keyword' }, { comment: 'anything' }, true],
  ['chat', { mode: 'all' }, {}, true],
  ['chat', {}, { comment: 'x' }, false],

  ['custom', {}, {}, true],
  ['battle', {}, {}, false],
])('%s rule %j on %j: %j', (type, settings, event, fires) => {
  expect(matchesTrigger(rule(type, settings), type, event)).toBe(fires);
});

test('a comment asks for chat rules', () => {
  const all = rule('chat', { mode: 'all' });
  // `matchActions` compares types as given, so the caller has to pass a kind through
  // `triggerTypeOf` first.
  expect(matchActions([all], 'comment', {})).toEqual([]);
  expect(matchActions([all], triggerTypeOf('comment'), {})).toEqual([all]);
});

test('gift names: every kind of white space becomes one blank', () => {
  // Tries every UTF-16 code unit, because the quick check for tidy names and the replacement must
  // agree on what white space is.
  for (let code = 0; code < 0x10000; code++) {
    const char = String.fromCharCode(code);
    const name = `${char}a${char}${char}b${char}`;
    const isSpace = /\s/.test(char);
    if (normalizeGiftName(name) !== (isSpace ? 'a b' : name)) expect.fail(`U+${code.toString(16)}`);
    // A single space character between letters needs its own check: the name above already counts
    // as untidy through its edges and its doubled middle.
    if (isSpace && normalizeGiftName(`a${char}b`) !== 'a b') expect.fail(`U+${code.toString(16)} inside`);
  }
  expect(normalizeGiftName(5)).toBe('');

  const names = { US: 'Rose', JP: 'ローズ', GB: '' };
  // An empty name is passed over, so GB falls through to JP, which is also the first choice
  // without a region.
  expect([pickGiftName(names, 'US'), pickGiftName(names, 'GB'), pickGiftName(names)]).toEqual([
    'Rose',
    'ローズ',
    'ローズ',
  ]);
  // None of the preferred regions is there, so the first usable name of any region is taken, and
  // tidied.
  expect(pickGiftName({ VN: ' Hoa  hồng ' }, 'JP')).toBe('Hoa hồng');
  expect(pickGiftName({})).toBe('');
});

test('a follower is known by id before handle', () => {
  expect(followerKey('YouTube', { handle: ' Foo ' })).toBe('youtube:foo');
  expect(followerKey('tiktok', { userId: 'A1', uniqueId: 'foo' })).toBe('tiktok:a1');
  // With nothing to tell the viewer by, the key is empty rather than a bare "tiktok:", which all
  // such viewers would share.
  expect(followerKey('tiktok', {})).toBe('');
});
