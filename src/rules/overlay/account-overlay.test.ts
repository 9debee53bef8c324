import { expect, test } from 'vitest';
import type { RankBlock } from '../records.ts';
import { normalizeAccountOverlaySettings, normalizeRankBlock } from './account-overlay.ts';

const EMPTY_SCREEN = { aspect: '9:16', items: [] };

test('an account without settings has all of them', () => {
  const settings = normalizeAccountOverlaySettings(null);
  expect(settings.rankings.comment).toEqual({
    rankEnabled: true,
    rankTitle: '',
    rankCount: 6,
    rankRowColor: '#3a3a3a',
    rankRowOpacity: 0.85,
    rankTextColor: '#ffffff',
    rankWidth: 320,
    rankBorderWidth: 2,
    rankRowPad: 8,
    rankRadius: 8,
    rankOpacity: 1,
    rankShowAvatar: true,
    rankShowNumber: true,
    rankLayout: 'bar',
    rankTheme: 'standard',
    rankShowGauge: true,
  });
  expect(settings.myScreens).toEqual(Array(5).fill(EMPTY_SCREEN));
  expect(settings.myScreenActive).toBe(0);
  expect(normalizeAccountOverlaySettings(settings)).toEqual(settings);
});

const cases: [stored: Record<string, unknown>, read: Partial<RankBlock>][] = [
  [
    { rankCount: '8', rankWidth: null, rankEnabled: 0 },
    { rankCount: 6, rankWidth: 320, rankEnabled: true },
  ],
  [
    { rankCount: 12.6, rankRadius: -3, rankOpacity: 0.456 },
    { rankCount: 12, rankRadius: 0, rankOpacity: 0.456 },
  ],
  [
    { rankRowColor: '#ABCDEF', rankTextColor: '#fff' },
    { rankRowColor: '#abcdef', rankTextColor: '#ffffff' },
  ],
  [
    { rankTheme: 'xmas~dark', rankLayout: 'tower' },
    { rankTheme: 'xmas~dark', rankLayout: 'bar' },
  ],
  [{ rankTitle: 7 }, { rankTitle: '' }],
  [{ rankTitle: `${'x'.repeat(39)}🎁` }, { rankTitle: 'x'.repeat(39) }],
];

test.each(cases)('a ranking stored as %j reads as %j', (stored, read) => {
  expect(normalizeRankBlock(stored)).toMatchObject(read);
});

test('settings of the older flat form belong to the gift ranking', () => {
  const { rankings } = normalizeAccountOverlaySettings({
    rankCount: 10,
    rankings: { gift: { rankCount: 3, rankWidth: 400 }, like: { rankWidth: 300 } },
  });
  expect(rankings).toMatchObject({
    gift: { rankCount: 10, rankWidth: 400 },
    like: { rankCount: 6, rankWidth: 300 },
    comment: { rankCount: 6, rankWidth: 320 },
  });
});

test('a layout holds each part once, within the canvas', () => {
  const stored = {
    aspect: '16:9',
    items: [
      { kind: 'gift', x: -150, y: 12.5, w: '50', z: 2.5, hidden: true, locked: 'yes' },
      { kind: 'clock' },
      null,
      { kind: 'gift', x: 1 },
      { kind: 'rankLike', w: 200 },
    ],
  };
  const { myScreens, myScreenActive } = normalizeAccountOverlaySettings({ myScreens: [stored], myScreenActive: 2.5 });
  expect(myScreens[0]).toEqual({
    aspect: '16:9',
    items: [
      { kind: 'gift', x: -100, y: 12.5, w: 30, h: 20, z: 3, hidden: true, locked: false },
      { kind: 'rankLike', x: 0, y: 0, w: 100, h: 20, z: 0, hidden: false, locked: false },
    ],
  });
  expect(myScreens.slice(1)).toEqual(Array(4).fill(EMPTY_SCREEN));
  expect(myScreenActive).toBe(3);
});

test('the single layout of older records counts only while no list was stored', () => {
  const wide = { aspect: '16:9', items: [] };
  const slots = (raw: unknown) => normalizeAccountOverlaySettings(raw).myScreens.map((screen) => screen.aspect);
  expect(slots({ myScreen: wide })).toEqual(['16:9', '9:16', '9:16', '9:16', '9:16']);
  expect(slots({ myScreen: wide, myScreens: [] })).toEqual(Array(5).fill('9:16'));
  expect(slots({ myScreens: Array(7).fill(wide) })).toEqual(Array(5).fill('16:9'));
});
