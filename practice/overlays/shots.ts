/**
 * Pictures of the overlays over a game, in landscape and portrait, into `.data/shots/`:
 *
 *   npx node practice/overlays/shots.ts                          all scenes
 *   npx node practice/overlays/shots.ts podium "theme xmas"      those whose name holds one of these words
 *   npx node practice/overlays/shots.ts podium rankTheme=neon    with these settings
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { findBrowser } from '../../src/common/browser.ts';
import { SEASONS, THEMES } from '../../src/rules/overlay/themes.ts';
import { type Act, startOverlayPractice } from '../overlays.ts';

/**
 * A scene's name is its key in `scenes`; it is matched against the words asked for and becomes
 * part of the file name.
 */
interface Scene {
  show: 'all' | 'gift-list' | 'ranking' | 'smart-bar';
  /**
   * Goes to the practice before the page is opened, with the settings from the command line laid
   * over it.
   */
  set?: Readonly<Record<string, unknown>>;
  /** What happens after the first drawing, and how many ms later the picture is taken. */
  acts?: Act[];
  after?: number;
}

const LANDSCAPE = { width: 1920, height: 1080 };
const PORTRAIT = { width: 1080, height: 1920 };
/**
 * Resolved from this module's folder, so the pictures land in the same place whatever the working
 * directory is.
 */
const OUT = join(import.meta.dirname, '../../.data/shots');

const flags = { flagFrameColor: true, flagTag: true, flagProgress: true };
/**
 * A page lasts 2 seconds, and the scenes using this take their picture 2150 ms after `push`. The
 * two numbers belong together: a change to one alone would miss the change of page.
 */
const turning = { rows: 81, pageDurationSec: 2 };
/**
 * Scenes are taken in this order. Where a wheel spins, `after` is chosen against `spinSeconds`:
 * 2500 ms is halfway through a spin of 5 seconds, and 2600 ms is 600 ms past the end of one of 2
 * seconds.
 */
const scenes: Record<string, Scene> = {
  'all standard': { show: 'all' },
  'gift-list list': { show: 'gift-list' },
  'gift-list side': { show: 'gift-list', set: { cellLayout: 'side', itemWidth: 200, itemsPerRow: 6 } },
  'gift-list short row': { show: 'gift-list', set: { rows: 12, itemsPerRow: 5 } },
  'gift-list 100 rules': { show: 'gift-list', set: { rows: 100, rowsPerPage: 10, itemsPerRow: 10 } },
  'gift-list empty': { show: 'gift-list', set: { rows: 0 } },
  'gift-list odd rules': { show: 'gift-list', set: { rows: 36, rowsPerPage: 4 } },
  'gift-list flag-rotation': { show: 'gift-list', set: { layout: 'flag-rotation', ...flags } },
  'gift-list split-lr': { show: 'gift-list', set: { layout: 'split-lr', rows: 16 } },
  'gift-list multiplier': { show: 'gift-list', acts: ['multiplier'], after: 900 },
  'gift-list band': { show: 'gift-list', set: { giftFeedEnabled: true }, acts: ['gift', 'again'], after: 700 },
  'gift-list spin': { show: 'gift-list', set: { spinSeconds: 5 }, acts: ['spin'], after: 2500 },
  'gift-list spin landed': { show: 'gift-list', set: { spinSeconds: 2 }, acts: ['spin'], after: 2600 },
  'gift-list spin items': { show: 'gift-list', set: { spinSeconds: 5 }, acts: ['spinItems'], after: 2500 },
  // In the middle of the change of page.
  ...Object.fromEntries(
    ['slide', 'slide-up', 'fade', 'slide-fade', 'zoom', 'flip', 'none'].map((pageTransition) => [
      `gift-list page ${pageTransition}`,
      { show: 'gift-list', set: { ...turning, pageTransition }, acts: ['push'], after: 2150 } satisfies Scene,
    ]),
  ),
  ...Object.fromEntries(
    ['list', 'slim', 'podium', 'tier', 'bar'].map((rankLayout) => [
      `ranking ${rankLayout}`,
      { show: 'ranking', set: { rankLayout, rankTitle: '今日の応援' } } satisfies Scene,
    ]),
  ),
  'ranking gift arrives': {
    show: 'ranking',
    set: { rankLayout: 'list' },
    acts: ['gift', 'again', 'again'],
    after: 250,
  },
  'smart-bar': { show: 'smart-bar' },
  'smart-bar all numbers': {
    show: 'smart-bar',
    set: { smartbarItems: ['uptime', 'follows', 'coins', 'likes', 'size', 'win', 'climbProgress'] },
  },
  // Each on the first day of its season.
  ...Object.fromEntries(
    THEMES.map(({ id, season }) => {
      // Noon in Japan on that day, which is 03:00 UTC, so the date is the same in both. A theme
      // without a season gets null.
      const now = season ? Date.parse(`2027-${SEASONS[season].from}T12:00+09:00`) : null;
      return [
        `theme ${id}`,
        { show: 'all', set: { now, colorTheme: id, barTheme: id, rankTheme: id } } satisfies Scene,
      ];
    }),
  ),
};

const asked = process.argv.slice(2);
/**
 * A word with an equals sign is a setting and never narrows the choice of scenes, so settings
 * alone still run all of them.
 */
const words = asked.filter((word) => !word.includes('='));
const settings = Object.fromEntries(
  asked.flatMap((word) => {
    // Splits at the first equals sign; the value may be empty or hold more of them. Without a
    // match `key` is undefined and the word is dropped.
    const [, key, value] = /^(\w+)=(.*)$/.exec(word) ?? [];
    // 'true' and 'false' become booleans; any other value stays a string, so `rows=12` sets '12'.
    return key ? [[key, value === 'true' || (value !== 'false' && value)]] : [];
  }),
);
/**
 * One matching word is enough. `theme xmas` needs its quotes in the shell, since `theme` alone
 * would match every theme scene.
 */
const wanted = Object.entries(scenes).filter(
  ([name]) => words.length === 0 || words.some((word) => name.includes(word)),
);

mkdirSync(OUT, { recursive: true });
const executablePath = findBrowser();
/**
 * If no browser was found, the option is left out altogether and Playwright uses its own default.
 */
const browser = await chromium.launch({ ...(executablePath && { executablePath }) });
// The browser is closed even when a scene throws; the error then still ends the run.
try {
  for (const [name, scene] of wanted) {
    // Both shapes of a scene are taken at once, but the next scene waits for them.
    await Promise.all([shoot(name, scene, LANDSCAPE), shoot(name, scene, PORTRAIT)]);
  }
} finally {
  await browser.close();
}
// Ends the process even if something still keeps the event loop alive.
process.exit();

/** Each picture has a practice of its own: nothing of the one before shows. */
async function shoot(name: string, { show, set = {}, acts = [], after = 0 }: Scene, viewport: typeof LANDSCAPE) {
  const practice = await startOverlayPractice();
  // The later spread wins, so `rankTheme=neon` also replaces the theme a scene sets itself.
  practice.set({ ...set, ...settings });
  const page = await browser.newPage({ viewport });
  // A set, so an error that repeats is printed once. It is filled from before the page loads, so
  // errors during loading count too.
  const problems = new Set<string>();
  page.on('pageerror', (error) => problems.add(error.message));
  await page.goto(`${practice.url}/stage?show=${show}`);
  await settle(page);
  // The acts follow each other without a pause, and `after` counts from the last one.
  for (const act of acts) practice.act[act]();
  await page.waitForTimeout(after);
  // 'gift-list short row' in landscape becomes `gift-list-short-row-1920x1080.png`.
  const file = join(OUT, `${name.replaceAll(' ', '-')}-${viewport.width}x${viewport.height}.png`);
  await page.screenshot({ path: file });
  // Page errors are printed beside the picture's path and do not stop the run.
  console.log(file, ...problems);
  await page.close();
  await practice.close();
}

/** Pictures and fonts are there, and what comes in at the start has come to rest. */
async function settle(page: Page) {
  await page.waitForLoadState('networkidle');
  // Each frame has a document and fonts of its own. The empty `then` makes the result undefined,
  // so no font set has to be passed back from the page.
  for (const frame of page.frames()) await frame.evaluate('document.fonts.ready.then(() => {})');
  await page.waitForTimeout(800);
}
