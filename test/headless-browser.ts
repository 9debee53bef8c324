import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { writeLauncher } from '../practice/launcher.ts';
import { findBrowser } from '../src/common/browser.ts';
import { freePort } from './server.ts';

/** A browser for the program's window that needs no screen and lets the test look in. */
interface HeadlessBrowser {
  /** A program file to start it with, for `QVR_BROWSER`. */
  file: string;
  /** The page of its first window, once that is there. */
  page(): Promise<Page>;
}

export async function headlessBrowser(folder: string): Promise<HeadlessBrowser> {
  const port = await freePort();
  const file = join(folder, 'headless-browser');
  writeLauncher(file, [findBrowser() ?? '', '--headless=new', '--accept-lang=ja', `--remote-debugging-port=${port}`]);
  return {
    file,
    async page() {
      for (;;) {
        const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null);
        const page = browser?.contexts()[0]?.pages()[0];
        if (page) return page;
        await browser?.close();
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
    },
  };
}
