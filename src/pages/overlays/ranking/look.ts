import { clamp, isRecord } from '../../../rules/values.ts';
import { query } from '../shared/address.ts';
import { hexToRgba } from '../shared/colors.ts';
import { element } from '../shared/page-faces.ts';
import { metric } from './metric.ts';

const LAYOUTS = ['list', 'slim', 'podium', 'tier', 'bar'] as const;
const THEMES = [...(window.QvrTheme?.IDS ?? ['standard', 'glass', 'neon'])];

/** `asked`: the setting's name in the page's address. */
const NUMBERS = [
  { key: 'rankCount', asked: 'limit', def: 10, min: 1, max: 100, whole: true },
  { key: 'rankWidth', asked: 'rankWidth', def: 320, min: 240, max: 480, whole: true },
  { key: 'rankRowPad', asked: 'rowPad', def: 8, min: 4, max: 16, whole: true },
  { key: 'rankBorderWidth', asked: 'borderW', def: 2, min: 0, max: 6, whole: true },
  { key: 'rankRadius', asked: 'radius', def: 8, min: 0, max: 16, whole: true },
  { key: 'rankRowOpacity', asked: 'rowOpacity', def: 0.85, min: 0, max: 1, whole: false },
  { key: 'rankOpacity', asked: 'opacity', def: 1, min: 0.3, max: 1, whole: false },
] as const;
const TEXTS = ['rankTitle', 'rankRowColor', 'rankTextColor'] as const;
const SWITCHES = ['rankShowAvatar', 'rankShowNumber', 'rankShowGauge'] as const;

/** What the page was asked for in its address, until settings say otherwise. */
export const look = {
  rankEnabled: true,
  rankTitle: query.get('title') || '',
  rankRowColor: query.get('rowColor') || '#3a3a3a',
  rankTextColor: query.get('textColor') || '#ffffff',
  rankShowAvatar: query.get('showAvatar') !== '0',
  rankShowNumber: query.get('showNumber') !== '0',
  rankShowGauge: query.get('showGauge') !== '0',
  rankLayout: layoutOr(query.get('layout'), 'list'),
  rankTheme: THEMES.find((id) => id === query.get('theme')) ?? 'standard',
  ...(Object.fromEntries(NUMBERS.map((row) => [row.key, numberAsked(row)])) as Record<
    (typeof NUMBERS)[number]['key'],
    number
  >),
};

function numberAsked({ asked, def, min, max, whole }: (typeof NUMBERS)[number]): number {
  const text = query.get(asked) ?? '';
  const value = whole ? Number.parseInt(text, 10) : Number.parseFloat(text);
  // Where 0 makes no sense, it stands for "not given".
  const isGiven = !Number.isNaN(value) && !(whole && min > 0 && value === 0);
  return clamp(isGiven ? value : def, min, max);
}

function layoutOr(value: unknown, fallback: (typeof LAYOUTS)[number]) {
  return LAYOUTS.find((layout) => layout === value) ?? fallback;
}

/** Takes what is there and of the right type. The rows show it when they are next drawn. */
export function applySettings(settings: unknown): void {
  if (!isRecord(settings)) return;
  const before = JSON.stringify(look);
  look.rankEnabled = settings.rankEnabled !== false;
  for (const { key, min, max, whole } of NUMBERS) {
    const value = settings[key];
    if (typeof value === 'number' && Number.isFinite(value)) {
      look[key] = clamp(whole ? Math.trunc(value) : value, min, max);
    }
  }
  for (const key of TEXTS) {
    const value = settings[key];
    if (typeof value === 'string') look[key] = value;
  }
  for (const key of SWITCHES) {
    const value = settings[key];
    if (typeof value === 'boolean') look[key] = value;
  }
  look.rankLayout = layoutOr(settings.rankLayout, look.rankLayout);
  look.rankTheme = themeOr(settings.rankTheme, look.rankTheme);
  // They come with every push, and the browser looks at each row again after each write.
  if (JSON.stringify(look) === before) return;
  applyWrapLook();
  updateTitle();
}

/** The theme to draw today for a stored one, which may be one for a season. */
function themeOr(value: unknown, fallback: string): string {
  if (typeof value !== 'string') return fallback;
  return window.QvrTheme ? window.QvrTheme.pick(value, fallback) : (THEMES.find((id) => id === value) ?? fallback);
}

/** Hands the look to the style sheet, as classes and values of the box. */
export function applyWrapLook(): void {
  const wrap = element('wrap');
  const list = element('list');
  if (!wrap || !list) return;
  const isTier = look.rankLayout === 'tier';
  const isDefaultText = /^#(?:fff){1,2}$/i.test(look.rankTextColor);
  const rowColor = look.rankRowColor.replace(/^#?/, '#');

  wrap.className = `lay-${look.rankLayout} th-${look.rankTheme} m-${metric}${isDefaultText ? ' tx-def' : ''}`;
  if (look.rankTheme === 'standard') wrap.removeAttribute('data-qvt');
  else wrap.dataset.qvt = look.rankTheme;

  wrap.style.width = isTier ? '' : `${look.rankWidth}px`;
  wrap.style.opacity = String(look.rankOpacity);
  wrap.style.setProperty('--avatar-bw', `${look.rankBorderWidth}px`);
  wrap.style.setProperty('--row-bg', hexToRgba(rowColor, '#3a3a3a', look.rankRowOpacity));
  wrap.style.setProperty('--row-a', String(look.rankRowOpacity));
  wrap.style.setProperty('--row-pad', `${look.rankRowPad}px`);
  wrap.style.setProperty('--row-radius', `${look.rankRadius}px`);
  // One alone leaves no room for a second column.
  list.style.gridTemplateColumns = isTier && look.rankCount === 1 ? '160px' : '';
}

export function updateTitle(): void {
  const title = element('title');
  if (!title) return;
  const isShown = look.rankEnabled && look.rankTitle !== '';
  title.hidden = !isShown;
  title.textContent = isShown ? `🏆 ${look.rankTitle}` : '';
  title.style.color = look.rankTextColor;
}
