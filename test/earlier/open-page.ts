import type { Page } from 'playwright-core';
import { type EarlierPage, showEarlierPages } from '../../practice/earlier-pages.ts';
import type { PracticeBrowser } from '../browser.ts';

export async function openEarlier(program: PracticeBrowser<{ url: string }>, name: EarlierPage): Promise<Page> {
  const page = await program.open('/', {
    width: 1280,
    height: 800,
    before: (opened) => showEarlierPages(opened.context()),
  });
  await page.goto(`${program.practice.url}/${name}`);
  return page;
}
