import { expect, test } from 'vitest';
import { v3ToFlat } from './flat-event.ts';
import { pickCombo, pickGifterLevel, pickImageUrl } from './live-event.ts';

test('a gift of the TikTok connector', () => {
  const flat = v3ToFlat(
    {
      user: {
        idStr: '7123456789012345678',
        id: 7123456789012346000,
        displayId: 'plume',
        nickname: 'Plume',
        avatarThumb: { urlList: [] },
        avatarMedium: { urlList: ['https://pic/medium'] },
        followInfo: { followStatus: '1' },
        isSubscribe: false,
        badgeList: [{ sceneType: 8, privilegeLogExtra: { level: '12' } }],
      },
      giftId: '1',
      gift: { id: '5655', name: 'Rose', type: 1, image: { urlList: ['https://pic/gift'] } },
      extendedGiftInfo: { diamond_count: 5, icon: { url_list: ['https://pic/icon'] } },
      repeatCount: 3,
      repeatEnd: 1,
      groupId: '99',
      logId: 'x',
    },
    'tiktok',
  );
  expect(flat).toMatchObject({
    platform: 'tiktok',
    userId: '7123456789012345678',
    uniqueId: 'plume',
    nickname: 'Plume',
    profilePictureUrl: 'https://pic/medium',
    followInfo: { followStatus: '1' },
    isSubscriber: false,
    gifterLevel: 12,
    giftName: 'Rose',
    giftId: '5655',
    giftType: 1,
    diamondCount: 5,
    giftPictureUrl: 'https://pic/icon',
    repeatCount: 3,
    repeatEnd: true,
    groupId: '99',
    comment: '',
    likeCount: 0,
    teamMemberLevel: null,
    logId: 'x',
  });
});

test("an adapter's gift keeps its values", () => {
  const sent = {
    userId: 42,
    uniqueId: 'plume',
    nickname: 'Plume',
    profilePictureUrl: 'https://pic/plume',
    giftName: 'Hype',
    giftId: 'hype',
    giftType: 2,
    repeatEnd: true,
    repeatCount: 3,
    diamondCount: 100,
    giftPictureUrl: '',
    groupId: '',
    platform: 'youtube',
  };
  expect(v3ToFlat(sent, 'kick')).toEqual({
    ...sent,
    platform: 'kick',
    userId: '42',
    comment: '',
    likeCount: 0,
    followInfo: {},
    isSubscriber: null,
    isModerator: null,
    isNewGifter: null,
    gifterLevel: null,
    teamMemberLevel: null,
    topGifterRank: null,
  });
});

test.each([
  [{ user: { idStr: '', id: 123 } }, { userId: '123' }],
  [{ user: { idStr: '0', id: '0' }, userId: 'old' }, { userId: 'old' }],
  [{ user: 'odd' }, { userId: '', uniqueId: '', nickname: '', profilePictureUrl: '' }],
  [{ content: '', comment: 'older field' }, { comment: '' }],
  [{ text: 'oldest field' }, { comment: 'oldest field' }],
  [{ count: 0, likeCount: 15 }, { likeCount: 0 }],
  [{ likeCount: '15' }, { likeCount: 15 }],
  [
    { gift: { name: '' }, giftName: 'Rose', giftId: '' },
    { giftName: '', giftId: null },
  ],
  // Without its kind each event of a streak would count on its own.
  [
    { giftId: '5655', extendedGiftInfo: { type: 1, diamond_count: 1 } },
    { giftType: 1, diamondCount: 1 },
  ],
  [
    { giftId: 0, diamondCount: 'x' },
    { giftId: null, diamondCount: 0 },
  ],
  [null, { platform: 'tiktok', giftId: null }],
])('%j', (sent, fields) => {
  expect(v3ToFlat(sent, '')).toMatchObject(fields);
});

test('a text that no viewer can write holds up nobody', () => {
  const long = 'あ'.repeat(50_000);
  const sent = {
    user: { displayId: long, nickname: long },
    giftName: long,
    comment: `${':_ねこのしっぽ:'.repeat(200)}${long}`,
  };
  const { uniqueId, nickname, giftName, comment } = v3ToFlat(sent, 'youtube');
  expect([uniqueId, nickname, giftName, comment].map((text) => text?.length)).toEqual([200, 200, 200, 5000]);
});

test('gifter level, picture and streak', () => {
  const level = (...badgeList: unknown[]) => pickGifterLevel({ badgeList });
  const other = { sceneType: 4, privilegeLogExtra: { level: '3' } };
  expect(
    level(null, other, { badgeSceneType: '8', privilegeLogExtra: { level: '0' }, combine: { str: 'Lv.23' } }),
  ).toBe(23);
  expect(level({ sceneType: 8, privilegeLogExtra: { level: '1500' }, combine: { str: 'Lv.15' } })).toBe(0);
  expect(pickGifterLevel(null)).toBe(0);

  expect(pickImageUrl({ urlList: [], url_list: ['a'] })).toBe('a');
  expect(pickImageUrl(['a', 'b'])).toBe('a');
  expect(pickImageUrl({ url: '' })).toBe('');
  expect(pickCombo({ repeatEnd: 0, groupId: 0 })).toEqual({ repeatCount: 0, repeatEnd: false, groupId: '0' });
});
