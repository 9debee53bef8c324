import { expect, test } from 'vitest';
import { kickNameOf, twitchNameOf } from './channel-name.ts';

test.each([
  ['Mika', 'mika'],
  ['#mika', 'mika'],
  ['＠ｍｉｋａ＿１', 'mika_1'],
  ['https://www.twitch.tv/Mika?sr=a', 'mika'],
  ['m.twitch.tv/mika/about', 'mika'],
  ['https://dashboard.twitch.tv/u/mika/stream-manager', 'mika'],
  ['https://dashboard.twitch.tv/popout/u/mika/stream-manager/chat?uuid=1', 'mika'],
  ['https://www.twitch.tv/popout/mika/chat?popout=', 'mika'],
  ['https://www.twitch.tv/popout/moderator/mika/chat', 'mika'],
  ['https://player.twitch.tv/?parent=example.com&channel=Mika', 'mika'],
  ['https://www.twitch.tv/videos/123', ''],
  ['https://clips.twitch.tv/FunnyClip', ''],
  ['https://dashboard.twitch.tv/stream-manager', ''],
  ['https://twitch.tv/', ''],
  ['twitch.tv', ''],
  ['https://www.youtube.com/@mika', ''],
  ['みか', ''],
])('the Twitch channel %s is "%s"', (typed, name) => {
  expect(twitchNameOf(typed)).toBe(name);
});

test.each([
  ['ｋｉｃｋ．ｃｏｍ／Ｍｉｋａ－１', 'mika-1'],
  ['https://kick.com/mika/chatroom', 'mika'],
  ['https://kick.com/popout/mika/chat', 'mika'],
  ['https://player.kick.com/mika?muted=true', 'mika'],
  ['https://dashboard.kick.com/stream', ''],
  ['https://kick.com/', ''],
  ['kick.com', ''],
  ['https://example.com/mika', ''],
])('the Kick channel %s is "%s"', (typed, name) => {
  expect(kickNameOf(typed)).toBe(name);
});
