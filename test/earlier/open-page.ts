import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { PracticeBrowser } from '../browser.ts';

const VIEWS = join(import.meta.dirname, '..', '..', 'views');

/** No address leads to these pages, so the browser itself answers for the server. */
export async function openEarlier(
  program: PracticeBrowser<{ url: string }>,
  name: 'streamer' | 'admin',
): Promise<Page> {
  const page = await program.open('/', { width: 1280, height: 800, before: (opened) => answerFor(opened, name) });
  await page.goto(`${program.practice.url}/${name}`);
  return page;
}

export async function answerFor(page: Page, name: string): Promise<void> {
  // Else it takes the page for one from the web, and refuses its line to this machine.
  await page.context().grantPermissions(['local-network-access']);
  await page.route(`**/${name}`, (route) =>
    route.fulfill({ contentType: 'text/html', path: join(VIEWS, `${name}.html`) }),
  );
}
