/** A project of the real world: from the member site's tab to the gift that switches something on in the streamer's room. */
import type { Route } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { createPracticeSwitchbot } from '../../practice/room/switchbot.ts';
import { give } from '../../practice/tiktok-messages.ts';
import { usePractice } from '../browser.ts';
import { startAtSite } from './at-site.ts';
import { hands } from './studio.ts';

const site = usePractice(async () => {
  const switchbot = createPracticeSwitchbot();
  return Object.assign(await startAtSite({ switchbot }), { switchbot });
});

const TOWER = 'トランプタワーを守れ';

test('the checklist names what is missing until a gift switches the blower on for its second', async () => {
  const { streamer, tiktok, switchbot } = site.practice;
  const page = await site.open('/', { width: 1280, height: 900 });
  const { press, onCard, title, beside, goBack, setNames } = hands(page);
  const tab = () => page.getByRole('banner').locator('[aria-current=page]').textContent();
  const create = () => page.getByRole('dialog').getByRole('button', { name: '新しく作る' }).click();

  // A guest, without a plug.
  await press('リアル');
  await onCard(TOWER, '新しく作る');
  await page.getByRole('dialog').getByText('プラグはあとで行ごとに選べます。').waitFor();
  await create();
  await expect.poll(title).toBe(TOWER);
  await expect.poll(beside).toMatch(/0 \/ 3.*まだつないでいません。.*選ばれていない行が 5 個/s);

  await page.goto(`${site.practice.url}/auth/google/web`);
  await expect.poll(title).toBe(TOWER);
  expect(await tab()).toBe('リアル');
  await press('SwitchBot をつなぐ');
  await page.getByLabel('SwitchBot APIトークン').fill(switchbot.keys.token);
  await page.getByLabel('SwitchBot 秘密鍵').fill(switchbot.keys.secret);
  await press('保存');
  await expect.poll(beside).toContain('2 / 3');
  await page.keyboard.press('Escape');

  await press('説明を見る');
  const plugs = page.getByLabel('ブロワーにするプラグ：');
  // A set for another plug is made, and nobody hears of it.
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await page.route('**/api/web/real/new-set', loseAnswer, { times: 1 });
  await plugs.selectOption({ label: '扇風機（Plug Mini (JP)）' });
  await create();
  await page.getByRole('dialog').getByRole('alert').waitFor();
  await plugs.selectOption({ label: 'ブロワー（Plug Mini (JP)）' });
  await create();
  await expect.poll(beside).toContain('3 / 3');
  await goBack();
  await expect.poll(setNames).toEqual([TOWER, TOWER, TOWER, TOWER, '風船を落とすな', 'Drummick']);
  expect(await tab()).toBe('リアル');
  await press('ゲーム');
  await expect.poll(setNames).toContain('雑談と罰ゲーム');
  expect(await setNames()).not.toContain(TOWER);

  const set = streamer.site.data.rows('sets').at(-1);
  await vi.waitFor(async () => {
    expect(await streamer.ask(`web/sets/${set?.id}/active`, {})).toMatchObject({ ok: true });
  }, 10_000);
  await streamer.ask('live/connect', { channelId: '@practice', platform: 'tiktok' });
  await streamer.isLive('connected');
  const gift = tiktok.gifts.find(({ name }) => name === 'Rose') ?? expect.fail();
  tiktok.send(give({ from: { id: '71', handle: 'mika', nickname: 'ミカ' }, gift }));
  const orders = () => switchbot.done.map(({ deviceId, command }) => `${deviceId} ${command}`);
  await expect.poll(orders, { timeout: 10_000 }).toEqual(['E8A6 turnOn']);
  const startedAt = performance.now();
  await expect.poll(orders, { timeout: 10_000 }).toEqual(['E8A6 turnOn', 'E8A6 turnOff']);
  expect(performance.now() - startedAt).toBeGreaterThan(700);
});
