import { clamp, numberOr } from '../../../rules/values.ts';
import { hexToRgba } from '../shared/colors.ts';
import { reportNatural } from '../shared/natural-size.ts';
import { element } from '../shared/page-faces.ts';
import { DEFAULTS, type Settings } from './metrics.ts';

/** Hands the settings to the style sheet, as values of the bar. */
export function applyDesign(settings: Settings): void {
  const bar = element('bar');
  if (!bar) return;
  const opacity = clamp(numberOr(settings.barBgOpacity ?? DEFAULTS.barBgOpacity, 0) / 100, 0, 1);
  const values = {
    '--bar-h': `${settings.barHeight ?? DEFAULTS.barHeight}px`,
    '--bar-bg': hexToRgba(settings.barBgColor, DEFAULTS.barBgColor, opacity),
    '--font-scale': String((settings.barFontScale ?? DEFAULTS.barFontScale) / 100),
    '--icon-scale': String((settings.barIconScale ?? DEFAULTS.barIconScale) / 100),
  };
  for (const [name, value] of Object.entries(values)) bar.style.setProperty(name, value);
  bar.dataset.qvt = window.QvrTheme?.pick(settings.barTheme, 'standard') ?? 'standard';
  applyBarScale();
}

/** As wide as the page, and with numbers as small as it takes for all of them to have room. */
export function applyBarScale(): void {
  const bar = element('bar');
  if (!bar) return;
  // A hidden page has no layout: then the style sheet's width.
  const width = bar.offsetWidth || 1920;
  const height = bar.offsetHeight;
  const last = [...bar.querySelectorAll<HTMLElement>('.stat')].pop();
  let fit = 1;
  // What a theme's corner takes doesn't shrink, so once may not be enough.
  for (let pass = 0; pass < 4; pass++) {
    bar.style.setProperty('--fit', String(Number(fit.toFixed(3))));
    const needed = last ? last.offsetLeft + last.offsetWidth : 0;
    if (needed <= width) break;
    fit *= width / needed;
  }
  bar.style.transform = `scale(${innerWidth / width})`;
  reportNatural(width, height);
}
