/** Every screen in English. Japanese are only names, and what the member site words itself. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { readList } from '../../scripts/build-languages.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(startStudio);

const PRACTICE = join(import.meta.dirname, '..', '..', 'practice');
const practice = readdirSync(PRACTICE, { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.(tsx?|json)$/.test(file))
  .map((file) => readFileSync(join(PRACTICE, file), 'utf8'))
  .join('\n');
const texts = new Set(readList().map(({ ja }) => ja));

const JAPANESE = /\p{Script=Hiragana}|\p{Script=Katakana}|\p{Script=Han}/u;

/** The member site, viewers and streamers are all played by the practice program. A text of the page is none of theirs. */
function isOthers(text: string): boolean {
  const parts = text.match(/[\d\u3001-\u30ff\u3400-\u9fff\uff01-\uff60]+/g) ?? [];
  return parts.every((part) => !JAPANESE.test(part) || (practice.includes(part) && !texts.has(part)));
}

/** What can be read in the page, and is to be translated. */
const SHOWN = `(() => {
  const closed = '[data-no-i18n], script, style, textarea, noscript, code, pre';
  const isDrawn = (element) => element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible';
  const isShown = (element) => isDrawn(element.closest('select') ?? element);
  return [...document.querySelectorAll('body *')].filter(isShown).flatMap((element) => [
    ...(element.closest(closed) ? [] : [...element.childNodes].filter(({ nodeType }) => nodeType === 3)),
    ...(element.matches('[data-no-i18n]') || element.parentElement.closest(closed)
      ? []
      : ['title', 'placeholder', 'aria-label', 'alt'].flatMap((name) => element.getAttributeNode(name) ?? [])),
  ]).map(({ nodeValue }) => nodeValue.trim());
})()`;

/** Nothing is read any more, and nothing has changed since the last look. */
const IS_AT_REST = `(() => {
  const last = window.lastText;
  window.lastText = document.body.innerText;
  return last === window.lastText && ![...document.querySelectorAll('.reading')].some((one) => one.getClientRects().length > 0);
})()`;

const wordsOf = async (button: Locator) => (await button.innerText()).replace(/\s+/g, ' ');

/** Looks at one screen after the other. One that doesn't come fails the test by its name. */
function walk(page: Page) {
  page.setDefaultTimeout(10_000);
  const left = new Map<string, string>();
  const menus = new Set<string>();
  const windows = page.locator('dialog[open], .menu:popover-open');
  const main = page.locator('main');
  const press = async (button: Locator) => {
    await button.first().waitFor();
    await button.first().press('Enter');
  };

  async function see(screen: string, come?: () => Promise<unknown>) {
    await come?.().catch((cause) => {
      throw new Error(`Didn't open: ${screen}`, { cause });
    });
    await inPage(page, `document.querySelectorAll('details').forEach((fold) => { fold.open = true })`);
    await page.waitForFunction(IS_AT_REST, undefined, { polling: 100 });
    for (const text of await inPage<string[]>(page, SHOWN)) {
      if (JAPANESE.test(text) && !left.has(text) && !isOthers(text)) left.set(text, screen);
    }
  }

  /** A window, a sheet, a panel or a menu. */
  async function open(name: string, button: Locator, how = press) {
    const count = await windows.count();
    await see(name, async () => {
      await how(button);
      await windows.nth(count).waitFor();
    });
  }

  async function close() {
    const count = await windows.count();
    await page.keyboard.press('Escape');
    await expect.poll(() => windows.count()).toBe(count - 1);
  }

  async function openAndClose(...what: Parameters<typeof open>) {
    await open(...what);
    await close();
  }

  /** What a menu leads to lies where the menu was. */
  async function chooseAndClose(name: string, menu: Locator, row: Locator) {
    await press(menu);
    await see(name, async () => {
      await press(row);
      await page.locator('dialog[open]').waitFor();
    });
    await close();
  }

  /** Each kind once, however many things have one. */
  async function openMenus(screen: string, place = main) {
    const buttons = place.locator('[aria-haspopup]:enabled:visible');
    for (let at = 0; at < (await buttons.count()); at++) {
      const button = buttons.nth(at);
      const name = (await button.getAttribute('title')) || (await wordsOf(button));
      if (menus.has(name)) continue;
      menus.add(name);
      await openAndClose(`${screen}, ${name}`, button);
    }
  }

  return {
    see,
    press,
    open,
    close,
    openAndClose,
    chooseAndClose,
    openMenus,
    async seeTabs() {
      await openMenus('header', page.locator('.frame-header'));
      for (const tab of await page.locator('.frame-tabs button').all()) {
        const name = await wordsOf(tab);
        await see(name, () => press(tab));
        await openMenus(name);
        const parts = page.locator(
          ':is(.home-side, .overlay-shelves) button.list-row:visible, .vw-tabs button:visible',
        );
        for (const part of await parts.all()) {
          // The one before may have led elsewhere.
          await press(tab);
          const partName = `${name}, ${await wordsOf(part)}`;
          await see(partName, () => press(part));
          await openMenus(partName);
        }
      }
    },
    left: () => [...left].map(([text, screen]) => `${screen}: ${text}`),
  };
}

const inEnglish = async (page: Page) => {
  const { url, site } = studio.practice;
  await page.context().addCookies([url, site.url].map((place) => ({ name: 'qvr_lang', value: 'en', url: place })));
};

// Some 150 screens: it is each one's own patience that tells what doesn't come.
const WALK = { timeout: 600_000 };

test('the program: each tab with its parts, its panels, menus and windows', WALK, async () => {
  const page = await studio.open('/', { before: inEnglish });
  const { see, open, press, openAndClose, chooseAndClose, openMenus, seeTabs, left } = walk(page);
  const tabs = page.locator('.frame-tabs button');
  const newest = page.getByRole('dialog').last();

  await see('the first page', () => page.getByRole('article').first().waitFor());
  await seeTabs();
  for (const at of [0, 1, 2])
    await chooseAndClose(`inquiry ${at + 1}`, page.locator('.help-button button'), page.getByRole('menuitem').nth(at));
  await press(tabs);
  await press(page.locator('.home-side button').nth(1));
  // What comes next depends on what is played.
  await press(page.locator('.guide-card button'));
  await see("the guide's first choice");
  for (const group of await page.locator('.guide-group:enabled').all())
    await see(`the guide, ${await wordsOf(group)}`, () => press(group));
  const log = page.locator('.frame-end .button-quiet[aria-pressed]');
  await see('the log', async () => {
    await press(log);
    await page.getByRole('log').waitFor();
  });
  await press(log);
  await press(tabs.last());
  await see('selling in the store', () => press(page.locator('.store-hero aside button')));
  await press(tabs.nth(-2));
  await press(page.locator('.vw-tabs button').nth(1));
  await openAndClose('a viewer', page.locator('.vw-row:visible'), (row) => row.first().click());
  await press(tabs.nth(1));
  await press(page.locator('.overlay-shelves hr:last-of-type ~ button').nth(1));
  await openAndClose('an effect', page.locator('.effects-new .button-main'));

  await press(tabs.nth(2));
  await openAndClose('taking over a set', page.locator('.sets-buttons button'));
  await openAndClose('a game', page.locator('.game-buttons button:visible'));
  await see('an open set', async () => {
    await hands(page).openSet('はじめてのマイクラ耐久（5勝で終われる）');
    await page.locator('.rule').first().waitFor();
  });
  await openMenus('an open set');
  for (const at of [0, 1]) {
    await see('settings of an overlay', () => press(page.locator('.overlay-buttons > .button-quiet:visible').nth(at)));
  }
  await openAndClose('sounds', page.locator('.rule-sound'));
  const tags = page.locator('.rule-tags .tag-button');
  await chooseAndClose('flags', tags, page.getByRole('menuitem').last());
  await chooseAndClose('roulettes', tags.nth(1), page.locator('.roulette-menu .button'));

  await open('a new rule', page.locator('.rules-add'));
  for (const kind of (await newest.locator('.trigger > * > .segments > .segment').all()).reverse())
    await see(`trigger ${await wordsOf(kind)}`, () => press(kind));
  await openAndClose('gifts', newest.locator('.trigger-gift button'));
  await openAndClose('ready parts', newest.locator('.step-add > button').last());
  const add = newest.locator('.step-add button').first();
  const kinds = page.locator('.step-tabs button');
  await open('the menu of steps', add);
  for (const kind of await kinds.all()) {
    const name = await wordsOf(kind);
    await see(`steps, ${name}`, () => press(kind));
    const steps = page.locator('.step-offers > *');
    for (const step of await steps.all()) {
      await press(step.locator('button').or(step.and(page.locator('button'))));
      await press(add);
      await press(kind);
    }
    await see(`what steps have, ${name}`);
  }
  expect(left()).toEqual([]);
});

test("the member site's pages: the guest's editor, and the phone with an open set", WALK, async () => {
  const { url } = studio.practice.site;
  const guestPage = await studio.open(url, { before: inEnglish });
  const guest = walk(guestPage);
  await guest.see('the first page', () => guestPage.locator('.frame-tabs button').first().waitFor());
  await guest.seeTabs();

  const page = await studio.open(`${url}/auth/google/web?returnTo=/m`, { before: inEnglish, phone: true });
  const { see, press, open, close, openAndClose, left } = walk(page);
  const sets = page.locator('.phone-set-open');
  await see('the list', () => sets.first().waitFor());
  await openAndClose("a set's menu", page.locator('.phone-set .icon-button'));
  await see('a set', async () => {
    await press(sets);
    await page.locator('.phone-rule').first().waitFor();
  });
  await openAndClose('a rule', page.locator('.phone-rule-open'));
  await openAndClose('a new rule', page.locator('.phone-rules > .button-main'));
  await see('the frame', async () => {
    await press(page.locator('.phone-tabs button').nth(1));
    await page.locator('.pile').waitFor();
  });
  await open('what can be added', page.locator('.pile > .button-main'));
  await see('when it shows', () => press(page.locator('.shelf-card')));
  await close();
  expect([...guest.left(), ...left()]).toEqual([]);
});

test('a line that was put together before the words had come is English once they are there', async () => {
  let speech: Locator | undefined;
  await studio.open(`${studio.practice.site.url}/auth/google/web?returnTo=/m`, {
    phone: true,
    before: async (page) => {
      await inEnglish(page);
      speech = page.locator('#qvmTtsSum');
      const isDrawn = speech.filter({ hasText: 'ギフト' });
      await page.route('**/i18n/*-screen.js*', (route) => isDrawn.waitFor().then(() => route.continue()));
    },
  });
  await expect.poll(() => speech?.innerText()).toMatch(/^Comments.*Speed 1\.\d$/);
});
