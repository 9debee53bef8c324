import { once } from 'node:events';
import type { Router } from 'express';
import type { FileChooser, Locator, Page } from 'playwright-core';
import type { PracticeSwitchbot } from '../../practice/room/switchbot.ts';
import { earlierEvenings } from '../../practice/site/data/earlier-evenings.ts';
import type { StreamerData } from '../../practice/site/data/streamer-data.ts';
import { type PracticeSite, startPracticeSite } from '../../practice/site.ts';
import type { ServerToShell, ShellToServer } from '../../src/common/process-messages.ts';
import { NEWS_ID } from '../../src/rules/editor/season-news.ts';
import { cleanUp, startTestServer } from '../server.ts';

/** The program with the evenings of a streamer who has used it for a while. For `usePractice`. */
export interface Studio {
  url: string;
  site: PracticeSite;
  /** What the server has asked of the shell. */
  toShell: unknown[];
  /** What the shell tells the server by itself. */
  toServer(message: ShellToServer): void;
  kept: Readonly<Record<string, string>>;
  /** It ends at once, without a word. */
  crashServer(): Promise<unknown>;
  /** At the same place and with the same data. */
  startServer(): Promise<unknown>;
  close(): Promise<void>;
}

/** Of a streamer who has seen the news and was at the games last. */
export const AT_GAMES = { 'qvr-toptab': 'game', 'qvr-news-seen': NEWS_ID };

interface StudioOptions {
  /** For a site that signs the requests to TikTok. */
  signing?: Router;
  /** What runs as the server. */
  program?: string;
  env?: NodeJS.ProcessEnv;
  /** The streamer's lamps. */
  switchbot?: PracticeSwitchbot;
  /** What the streamer has built besides. */
  prepare?(data: StreamerData): void;
  /** Takes the part of the program's shell. */
  asShell?(message: ServerToShell, reply: (message: ShellToServer) => void): void;
}

export async function startStudio({ program, env, prepare, asShell, ...options }: StudioOptions = {}): Promise<Studio> {
  const site = await startPracticeSite({ token: 'test-token', ...options });
  earlierEvenings(site.data);
  prepare?.(site.data);
  const start = { ...(program && { program }), env: { ...env, QVR_SITE_URL: site.url } };
  let server = await startTestServer(start);
  const { url, port, userData } = server;
  const toShell: unknown[] = [];
  const listen = () =>
    server.process.on('message', (message: ServerToShell) => {
      toShell.push(message);
      asShell?.(message, (said) => server.process.send(said));
    });
  listen();
  return {
    url,
    site,
    toShell,
    toServer: (message) => server.process.send(message),
    kept: AT_GAMES,
    crashServer() {
      server.process.kill('SIGKILL');
      return once(server.process, 'exit');
    },
    async startServer() {
      server = await startTestServer({ ...start, port, userData });
      listen();
    },
    async close() {
      await cleanUp();
      await site.close();
    },
  };
}

/**
 * For `before`, where a test presses "もう一度読み込む": the page never hears that the site answers again, and never has the
 * time to read ahead. Else it may have read by itself by then, and the button would be gone.
 */
export async function readByHand(page: Page) {
  await page.route('**/api/site-ping', () => {});
  await page.addInitScript('requestIdleCallback = () => 0');
}

/** What the streamer's hand does, and what the eye sees. Nobody else knows how the page is made. */
export const hands = (page: Page) => {
  const card = (name: string) => page.getByRole('article').filter({ has: page.getByText(name, { exact: true }) });
  const press = (where: Page | Locator, name: string) => where.getByRole('button', { name, exact: true }).click();
  return {
    page,
    card,
    press: (name: string) => press(page, name),
    onCard: (name: string, button: string) => press(card(name), button),
    /** `open` presses what lets a file be chosen. */
    async chooseFile(open: () => Promise<unknown>, file: Parameters<FileChooser['setFiles']>[0]) {
      const chooser = page.waitForEvent('filechooser');
      await open();
      await (await chooser).setFiles(file);
    },
    openSet: (name: string) => card(name).locator('img, svg').first().click(),
    goBack: () => press(page, 'セット一覧'),
    /** Presses a button of one of the things beside the open set. */
    onPanel: (title: string, button: string) =>
      press(page.locator('section', { has: page.getByRole('heading', { name: title }) }), button),
    /** Opens one of the folded settings beside the open set, or folds it up. */
    fold: (name: string) => page.locator('summary').filter({ hasText: name }).click(),
    /** In the window in which one is chosen. */
    pickGift: async (name: string) => {
      const gifts = page.getByRole('dialog', { name: 'ギフトを選択' });
      await gifts.getByRole('textbox').fill(name.toLowerCase());
      await gifts.getByRole('button', { name: new RegExp(`^${name}`) }).click();
    },
    /** The title of what is shown: a set's name, or the list's. */
    title: () => page.getByRole('heading', { level: 1 }).textContent({ timeout: 10_000 }),
    setNames: () => page.getByRole('article').getByRole('heading').allTextContents(),
    /** Of the open set, in their order. */
    ruleNames: () => page.locator('.rule').getByRole('heading').allTextContents(),
    /** The column beside the rules. */
    beside: () => page.locator('.set-panels-side').innerText(),
    /** In the menu that is open. By key, for it moves with its button while the page above still grows. */
    choose: (name: string) => page.locator('.menu-row').filter({ hasText: name }).press('Enter'),
    /** Failures, notices and the toast. */
    news: async () => (await page.getByRole('alert').or(page.getByRole('status')).allTextContents()).join(''),
  };
};
