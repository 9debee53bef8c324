import { expect, test } from 'vitest';
import { channelNamed } from './channel-names.ts';

test.each([
  ['youtube', 'mika', '@mika'],
  ['youtube', 'mika.live', '@mika.live'],
  ['youtube', '＠れんしゅう　', '@れんしゅう'],
  ['youtube', 'youtube.com/@mika', 'youtube.com/@mika'],
  ['youtube', 'UCabcdefghijklmnopqrstuv', 'UCabcdefghijklmnopqrstuv'],
  ['youtube', 'UCshort', '@UCshort'],
  ['youtube', ' ', ''],
  ['tiktok', '＠ｐｌｕｍｅ', 'plume'],
  ['kick', 'https://kick.com/popout/Mika/chat', 'mika'],
  ['kick', 'みか', 'みか'],
  ['twitch', 'https://dashboard.twitch.tv/u/Mika/stream-manager', 'mika'],
  ['twitch', 'twitch.tv', 'twitch.tv'],
] as const)('for %s, %s is stored as %s', (site, typed, name) => {
  expect(channelNamed(site, typed)).toBe(name);
});
