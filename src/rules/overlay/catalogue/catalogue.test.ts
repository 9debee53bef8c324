import { expect, test } from 'vitest';
import { NEW_OVERLAYS } from './kinds.ts';
import { cardOf, favouritesNow, OV_BUNDLES, OV_SHELVES, OV_STATIC, ovShelfOf } from './shelves.ts';
import { ovPlats, ovPlatWhy } from './sites.ts';

test('every card stands on one shelf, or nobody would ever find it', () => {
  const ids = NEW_OVERLAYS.map(({ id }) => id);
  const wanted = NEW_OVERLAYS.filter(({ setOnly }) => !setOnly).map(({ id }) => cardOf(id));
  const shelved = OV_SHELVES.flatMap(({ cards }) => cards);
  expect(new Set(ids).size).toBe(ids.length);
  expect(Object.values(OV_BUNDLES).flatMap(({ kids }) => kids.filter((id) => !ids.includes(id)))).toEqual([]);
  expect([...shelved].sort()).toEqual([...new Set([...wanted, ...Object.keys(OV_STATIC)])].sort());
  expect(ovShelfOf('kit-clock')?.id).toBe('show');
});

test('stars follow overlays into bundles, and out of them', () => {
  const stored = ['b-top', 'kit-top-gift', 'kit-clock', 'b-timer', 'something newer'];
  expect(favouritesNow(stored)).toEqual(['kit-top-gift', 'kit-contrib-board', 'b-timer', 'something newer']);
});

test.each([
  ['jar', 'tiktok youtube twitch kick', 'twitch', ''],
  ['mosaic', 'tiktok youtube twitch kick', 'kick', ''],
  ['goal-like', 'tiktok youtube', 'twitch', 'Twitch にはいいねが無いので使えません'],
  ['kit-follow-counter', 'tiktok kick', 'youtube', 'YouTube はフォローが届かないので使えません'],
  ['likeranking', 'tiktok', 'youtube', 'YouTube はいいねの数しか届かず、誰が押したか分からないので使えません'],
  ['kit-like-ranking', 'tiktok', 'kick', 'Kick にはいいねが無いので使えません'],
  ['battle-mist', 'tiktok', 'kick', 'バトルは TikTok だけの機能です'],
] as const)('%s works on %s', (id, sites, other, why) => {
  expect([ovPlats(id).join(' '), ovPlatWhy(id, other)]).toEqual([sites, why]);
});
