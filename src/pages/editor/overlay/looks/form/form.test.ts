import { expect, test, vi } from 'vitest';
import { normalizeSetSettings, type OverlaySettings } from '../../../../../rules/overlay/overlay-settings.ts';
import { BACKGROUND, GIFT_LIST_BASICS, GIFT_LIST_DETAILS } from './gift-list.ts';
import type { FormColumn } from './rows.ts';
import { SMART_BAR, WINS } from './smart-bar.ts';
import { withoutPastSeason } from './theme-field.tsx';

const defaults = normalizeSetSettings({});
const GIFT_LIST = [...GIFT_LIST_BASICS, ...GIFT_LIST_DETAILS, BACKGROUND];

/** The settings that a form shows. */
function shownIn(columns: readonly FormColumn<OverlaySettings>[], settings?: OverlaySettings): string[] {
  return columns
    .flatMap(({ rows }) => rows)
    .filter(({ isShown }) => !settings || !isShown || isShown(settings))
    .flatMap((row) => ('parts' in row ? row.parts : [row]))
    .flatMap(({ key, colour }) => (colour ? [key, colour] : [key]));
}

test('every setting of the gift list and the smart bar has a field', () => {
  const fields = shownIn([...GIFT_LIST, SMART_BAR, WINS]);
  expect(new Set(fields).size).toBe(fields.length);
  expect(Object.keys(defaults).filter((key) => !fields.includes(key))).toEqual([
    // There is a single theme, so nothing to choose.
    'theme',
    'hideRepeats',
    // The picture has a part of its own, like the list of numbers.
    'bgUrl',
    'bgType',
    'showUptime',
    'showFollows',
    'showCoins',
    'showLikes',
    'showSize',
    'showWin',
    'smartbarItems',
  ]);
});

const CELLS =
  'itemsPerRow rowsPerPage itemWidth cellLayout fontSizePercent giftBorderEnabled giftBorderColor flagFrameColor itemHeight itemGap itemBorderRadius cellBgOpacity expandLastItem hideActionImageOverflow nameOffsetY pageTransition pageDurationSec';
const OVERLAP = 'actionImageScale actionImageOffsetX actionImageOffsetY';
const SIDE = 'sideReverse sideGap';
const SPLIT = 'splitTop splitScale splitWidth splitOpacity splitFontSize';
const SWITCHED = 'giftImgBorderWidth actImgBorderWidth textOutlineWidth bgFit bgOpacity';

test.each<[Partial<OverlaySettings>, string]>([
  [{}, `${CELLS} ${OVERLAP}`],
  [{ cellLayout: 'side', flagFrameColor: true }, `${CELLS} ${SIDE} flagTag`],
  [{ layout: 'flag-rotation' }, `${CELLS} ${OVERLAP} flagProgress`],
  [{ layout: 'split-lr', flagFrameColor: true, cellLayout: 'side' }, SPLIT],
  [
    {
      layout: 'split-lr',
      giftImgBorderEnabled: true,
      actImgBorderEnabled: true,
      textOutlineEnabled: true,
      bgEnabled: true,
    },
    `${SPLIT} ${SWITCHED}`,
  ],
])('%o shows only what does something', (chosen, expected) => {
  const always = shownIn(GIFT_LIST.map(({ rows }) => ({ rows: rows.filter(({ isShown }) => !isShown) })));
  const shown = shownIn(GIFT_LIST, { ...defaults, ...chosen });
  expect(shown.filter((key) => !always.includes(key)).sort()).toEqual(expected.split(' ').sort());
});

test('a seasonal theme is left for the one before it as soon as its season is over', () => {
  const at = (day: string, theme: string) => {
    vi.setSystemTime(`2026-${day}T12:00+09:00`);
    return withoutPastSeason(theme);
  };
  expect(at('12-26', 'xmas~dark')).toBe('xmas~dark');
  expect(at('12-27', 'xmas~dark')).toBe('dark');
  expect(at('12-27', 'neon')).toBe('neon');
  expect(at('12-27', 'unknown')).toBe('standard');
  vi.useRealTimers();
});
