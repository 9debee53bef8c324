import { existsSync } from 'node:fs';
import { findBrowser } from '../src/common/browser.ts';

/** Debian's Chromium without windows and menus, which nobody sees in a test: it draws the same for half the work. */
export const HEADLESS_SHELL = '/usr/bin/chromium-headless-shell';

/** What the tests draw pages with. The program's own window is always a whole browser. */
export function findTestBrowser(): string | undefined {
  return [process.env.QVR_BROWSER ?? '', HEADLESS_SHELL].find((file) => existsSync(file)) ?? findBrowser();
}
