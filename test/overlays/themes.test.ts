import { expect, test } from 'vitest';
import { inPage, useOverlays } from './browser.ts';

const overlays = useOverlays();

const theme = "document.querySelector('[data-qvt]')?.dataset.qvt ?? 'standard'";
/** Where all lies that a theme draws on or under. */
const places = `[...document.querySelectorAll('.cell, .name, .row, .coin, .stat, .value')].map((element) => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return [element.className, x, y, width, height].join(' ');
})`;

test.each(['gift-list', 'ranking', 'smart-bar'])(
  '%s: a season begins and ends on an open page, and its theme moves nothing',
  async (view) => {
    const { practice } = overlays;
    practice.set({ colorTheme: 'xmas', rankTheme: 'xmas', barTheme: 'xmas', smartbarItems: ['coins', 'likes'] });
    const page = await overlays.open(`/overlay?view=${view}`, {
      before: (page) => page.addInitScript('window.__QVR_THEME_NOW = 0'),
    });
    const placesOn = async (day: string, drawn: string) => {
      await inPage(page, 'window.__QVR_THEME_NOW = data', Date.parse(`${day}T00:00+09:00`));
      // The gift list is drawn when something in the set has changed.
      practice.set({ winGoal: Number(day.slice(-2)) });
      await page.waitForFunction(`(${theme}) === '${drawn}'`);
      return inPage<string[]>(page, `document.fonts.ready.then(() => ${places})`);
    };

    const before = await placesOn('2026-11-30', 'standard');
    expect(before.length).toBeGreaterThan(3);
    expect(await placesOn('2026-12-01', 'xmas')).toEqual(before);
    expect(await placesOn('2026-12-27', 'standard')).toEqual(before);
  },
);
