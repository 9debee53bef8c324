import { textOf } from '../../../rules/text.ts';
import { element, type GiftListSettings } from '../shared/page-faces.ts';
import { applyBackground } from './background.ts';
import { clearBand } from './feed-band.ts';
import { limited, withDefaults } from './settings.ts';

const FONT_FAMILY_CSS: Readonly<Record<string, string>> = {
  default: '-apple-system, "Segoe UI", "Hiragino Kaku Gothic ProN", Meiryo, sans-serif',
  mplus1p: '"M PLUS 1p", -apple-system, "Hiragino Kaku Gothic ProN", Meiryo, sans-serif',
  mplus1pblack: '"M PLUS 1p Black", "M PLUS 1p", -apple-system, "Hiragino Kaku Gothic ProN", Meiryo, sans-serif',
  rounded: '"M PLUS Rounded 1c", "Hiragino Maru Gothic ProN", "Rounded Mplus 1c", "Quicksand", "Segoe UI", sans-serif',
  serif: '"Hiragino Mincho ProN", "Yu Mincho", "YuMincho", "Times New Roman", serif',
  mono: '"Consolas", "SFMono-Regular", "Menlo", "Courier New", monospace',
  pixel10: '"PixelMplus10", "Courier New", monospace',
  pixel12: '"PixelMplus12", "Courier New", monospace',
};

/** Hands the settings to the style sheet, as attributes and values of the body. */
export function applySettings(settings: GiftListSettings | null): void {
  const s = withDefaults(settings);
  const theme = themeOf(s.colorTheme);
  const nameOffset = limited(s.nameOffsetY, -100, 50);
  const nameOnTop = nameOffset < -50;

  write(
    {
      'data-theme': s.theme || 'classic',
      'data-qvt': theme,
      'data-name-top': nameOnTop ? '1' : '0',
      'data-layout': s.cellLayout === 'side' ? 'side' : 'overlap',
      'data-side-reverse': s.sideReverse ? 'true' : 'false',
      'data-arrange': s.layout || 'list',
      'data-flagframe': s.flagFrameColor ? '1' : '0',
      'data-flagtag': s.flagTag ? '1' : '0',
      'data-flagprogress': s.flagProgress ? '1' : '0',
    },
    {
      '--items-per-row': textOf(s.itemsPerRow),
      '--item-width': `${s.itemWidth}px`,
      '--item-height': `${s.itemHeight}px`,
      '--item-gap': `${s.itemGap}px`,
      '--item-radius': `${s.itemBorderRadius}px`,
      '--gift-border':
        s.giftBorderEnabled === false ? 'transparent' : theme ? 'var(--qvt-frame)' : s.giftBorderColor || '#2563eb',
      '--gift-img-outline': applyImgOutline('gift', s.giftImgBorderEnabled, s.giftImgBorderWidth, s.giftImgBorderColor),
      '--act-img-outline': applyImgOutline('act', s.actImgBorderEnabled, s.actImgBorderWidth, s.actImgBorderColor),
      '--cell-bg-opacity': textOf(limited(s.cellBgOpacity, 0, 100) / 100),
      '--aimg-size': `${s.itemHeight * s.actionImageScale}px`,
      '--aimg-offset-x': `${s.actionImageOffsetX}%`,
      '--aimg-offset-y': `${s.actionImageOffsetY}%`,
      '--font-size': `${(s.itemHeight * s.fontSizePercent) / 10}px`,
      // The rest of a cell is for one line of the name, which is 1.25 of its letters high.
      '--picture-share': textOf(s.showFunctionName === false ? 1 : Math.max(0.5, 1 - s.fontSizePercent / 8)),
      '--font-family': FONT_FAMILY_CSS[s.fontFamily] ?? FONT_FAMILY_CSS.default,
      '--name-color': theme ? 'var(--qvt-text)' : s.nameColor || '#ffffff',
      '--name-shadow': s.textOutlineEnabled
        ? buildOutlineShadows(s.textOutlineWidth, s.textOutlineColor).join(', ')
        : 'none',
      // Under the picture it moves the name, over it it is the space between the two.
      '--name-offset': `${nameOnTop ? nameOffset + 100 : nameOffset}px`,
      '--side-gap': `${limited(s.sideGap, 0, 60)}px`,
    },
  );
  if (!s.giftFeedEnabled) clearBand();
  applyBackground(s);
}

/** The theme to draw today. None for the standard look. */
function themeOf(value: string): string | undefined {
  const library = window.QvrTheme;
  const theme = library ? library.pick(value, 'standard') : value;
  const isDrawn = theme && theme !== 'standard' && (!library || library.IDS.includes(theme));
  return isDrawn ? theme : undefined;
}

/** Only what is new, for the browser looks at every cell again after each change. */
function write(attributes: Record<string, string | undefined>, values: Record<string, string | undefined>): void {
  const { body } = document;
  for (const [name, value] of Object.entries(attributes)) {
    if (value === undefined) body.removeAttribute(name);
    else setAttribute(body, name, value);
  }
  for (const [name, value = ''] of Object.entries(values)) {
    if (body.style.getPropertyValue(name) !== value) body.style.setProperty(name, value);
  }
}

function setAttribute(element: Element | null, name: string, value: string): void {
  if (element?.getAttribute(name) !== value) element?.setAttribute(name, value);
}

/** An outline that follows the shape of each picture. Gives the value for the pictures' filter. */
function applyImgOutline(which: 'gift' | 'act', enabled: boolean, rawWidth: number, color: string): string {
  const width = enabled ? limited(rawWidth, 0, Number.POSITIVE_INFINITY) : 0;
  setAttribute(element(`${which}-img-outline-morph`), 'radius', String(width));
  setAttribute(element(`${which}-img-outline-flood`), 'flood-color', color || '#ffffff');
  return width > 0 ? `url(#${which}-img-outline-filter)` : 'none';
}

/** An outline of shadows. A stroke would take from the letters. */
function buildOutlineShadows(rawWidth: unknown, color: string): string[] {
  const width = limited(rawWidth, 0, Number.POSITIVE_INFINITY, 2);
  const directions = width <= 2 ? 8 : 16;
  return Array.from({ length: directions }, (_, index) => {
    const angle = (2 * Math.PI * index) / directions;
    return `${(Math.cos(angle) * width).toFixed(2)}px ${(Math.sin(angle) * width).toFixed(2)}px 0 ${color}`;
  });
}
