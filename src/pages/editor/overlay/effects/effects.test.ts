import { expect, test, vi } from 'vitest';
import { buildEffectPayload, rowToEffect } from '../../../../rules/matching/effects.ts';
import type { TriggerSettings } from '../../../../rules/records.ts';
import { openTrigger } from '../../rules/triggers/index.ts';
import { blank, type EffectItem, newItem, type StoredItem } from './records/effect.ts';
import { withMedium, withoutVideo } from './records/items.ts';
import { triggerIn, trigText, withTrigger } from './records/trigger.ts';
import { kindOfFile } from './records/uploads.ts';
import { itemName, whatParts } from './records/words.ts';
import { fittedFrame } from './stage/fit.ts';
import { framesOf, placeOnScreen } from './stage/frames.ts';

vi.stubGlobal('window', {});
// It wants a whole page around it.
vi.mock('../my-screen/index.ts', () => ({}));

const total = { giftMode: 'coin', coinMode: 'cumulative', threshold: 10_000 };
const range = { giftMode: 'coin', coinMode: 'unit_range' };

test.each<[text: string, type: string, TriggerSettings]>([
  ['Rose', 'gift', { giftMode: 'specific', giftName: 'Rose' }],
  ['（ギフト未選択）', 'gift', { giftMode: 'specific', giftName: '' }],
  ['配信中の合計 10,000（TikTokコインだけ）ごと', 'gift', { ...total, coinSource: 'tiktok', repeat: 'step' }],
  ['配信中の合計 10,000（すべてのサイト）・一度きり', 'gift', { ...total, repeat: 'once' }],
  ['ビッツ（Twitch） ちょうど 100', 'gift', { ...range, coinSource: 'bits', min: 100, max: 100 }],
  ['TikTokコイン 〜9', 'gift', { ...range, max: 9 }],
  ['サブスク（累計5個ごと）', 'subscribe', { mode: 'total', count: 5 }],
  ['いいね 1回ごと（1人で）', 'like', { mode: 'per_user' }],
  ['フォロー 3人ごと（ずっと1人1回）', 'follow', { count: 3, followRepeat: 'forever' }],
  ['「草」', 'chat', { mode: 'keyword', keyword: '草' }],
  ['', 'poll', {}],
])('%s', (text, type, data) => {
  expect(trigText({ type, data }).text).toBe(text);
});

test('a gift is known by its own id, and gives an effect its name until the streamer does', () => {
  const data = { giftMode: 'specific', giftName: 'Rose', giftId: 9, giftImg: '/rose.png' };
  const stored = { type: 'gift', data };
  const draft = openTrigger(stored);
  expect(triggerIn(draft)).toBe(stored);
  const rose = triggerIn({ ...draft, picked: { name: 'Rose', id: 5655, img: 'r.svg' } }) ?? expect.fail();
  expect(rose.data).toEqual({ giftMode: 'specific', giftName: 'Rose', giftImg: 'r.svg', giftId: 5655 });
  const lion = { type: 'gift', data: { ...data, giftName: 'Lion' } };

  const effect = { ...blank(), ...withTrigger(blank(), rose) };
  expect(effect.name).toBe('Rose');
  expect(withTrigger(effect, lion).name).toBe('Lion');
  // As the site stores one whose name was emptied.
  expect(withTrigger({ ...effect, name: '演出' }, lion).name).toBe('Lion');
  expect(withTrigger({ ...effect, name: 'お礼' }, lion)).not.toHaveProperty('name');
  expect(withTrigger(effect, { type: 'follow', data: {} })).not.toHaveProperty('name');
});

test('an emptied keyword says nothing yet: every comment has it in it', () => {
  const draft = openTrigger({ type: 'chat', data: { mode: 'keyword', keyword: 'りんご' } });
  expect(triggerIn({ ...draft, keyword: ' ' })).toBeNull();
  expect(triggerIn({ ...draft, keyword: 'いぬ' })).toMatchObject({ data: { keyword: 'いぬ' } });
  expect(triggerIn({ ...draft, keyword: '', chatMode: 'all' })).toMatchObject({ data: { mode: 'all' } });
});

test.each([
  ['clip.final.WEBM', 'video/webm', 'video'],
  ['clip.webm', 'audio/webm', 'sound'],
  ['a.JPG', '', 'image'],
  ['a.m4a', '', 'sound'],
  ['a.mov', 'video/quicktime', null],
  ['mp4', 'video/mp4', null],
])('%s, which says that it is %s, becomes: %s', (name, type, kind) => {
  expect(kindOfFile({ name, type })).toBe(kind);
});

test.each([
  ['9:16', 1920, 1080, { x: 0, y: 34.2, w: 100, h: 31.6 }],
  ['16:9', 1000, 1000, { x: 21.9, y: 0, w: 56.3, h: 100 }],
  ['16:9', 640, 360, { x: 0, y: 0, w: 100, h: 100 }],
] as const)('on a screen of %s, %i × %i pixels have the frame %o', (aspect, width, height, frame) => {
  expect(fittedFrame(aspect, { width, height })).toEqual(frame);
});

test('the clips around a ready-made video go with the last of its kind', () => {
  const fire = { introUrl: '/fx-lib/battle/in.webm', outroUrl: '/fx-lib/battle/out.webm' };
  const add = (item: EffectItem, url: string, more = {}) =>
    withMedium(item, { kind: 'video', url, name: url, ...more });
  const first = add(newItem('video'), '/fx-lib/battle/a.webm', { ...fire, bg: 'alpha', volume: 30 });
  const both = add(add(first, '/wm/1/b.webm', { volume: 80 }), '/fx-lib/battle/c.webm');
  expect(both).toMatchObject({ ...fire, bg: 'alpha', volume: 30 });
  const left = withoutVideo(both, 0);
  expect(left).toMatchObject({ ...fire, names: ['/wm/1/b.webm', '/fx-lib/battle/c.webm'] });
  expect(withoutVideo(left, 1)).not.toHaveProperty('introUrl');
});

test('only frames that are on stream are shown, and those of the open effect where it stands in the list', () => {
  const heart: StoredItem = { kind: 'image', url: '/oi/heart.png' };
  const green: StoredItem = { kind: 'video', urls: ['/wm/1/a.webm'], bg: 'green', layer: 'back' };
  const stored = (id: number, items: readonly StoredItem[], enabled = true) => ({ ...blank(), id, enabled, items });
  const effects = [stored(1, [green, { kind: 'image' }]), stored(2, []), stored(3, [heart]), stored(4, [heart], false)];
  const effect = { ...blank(), enabled: false, items: [newItem('wait'), newItem('video')] };
  const frames = (id: number | null) =>
    framesOf({ effects, opened: { id, effect }, colourOf: String }).map(({ label, thumb }) => [label, thumb?.src]);
  const [first, last] = [
    ['別の演出「新しい演出」（部品より後ろ）', undefined],
    ['別の演出「新しい演出」', heart.url],
  ];
  expect(frames(2)).toEqual([first, ['2. 動画', undefined], last]);
  expect(frames(null)).toEqual([first, last, ['2. 動画', undefined]]);
});

test('a frame behind a captcha moves its own picture on my screen', () => {
  const items = [newItem('captcha'), newItem('image'), newItem('video')];
  const played = buildEffectPayload(rowToEffect({ data: JSON.stringify({ items }) }), 1, { who: {} }, 0).items;
  expect(items.slice(1).map(({ key }) => played[placeOnScreen(items, key)]?.kind)).toEqual(['image', 'video']);
});

test('an effect says what it shows by what is really in it', () => {
  const clip = '/wm/1/0123456789abcdef.webm';
  const items: StoredItem[] = [{ kind: 'video', urls: [] }, { kind: 'video', urls: [clip] }, { kind: 'wait' }];
  expect(whatParts(items)).toEqual(['動画1']);
  expect(whatParts(items.slice(2))).toEqual(['出すものがまだありません']);
  expect(items.map(itemName)).toEqual([
    { label: '1. 動画' },
    { label: '2. 動画', name: '0123456789ab…' },
    { label: '3. 待機 1秒' },
  ]);
});
