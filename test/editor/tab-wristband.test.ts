/** The wristband at the member site: a tab of the browser holds it, and plays what the site's own live sends. */
import { expect, test } from 'vitest';
import { startPracticeSite } from '../../practice/site.ts';
import { inPage, usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { AT_GAMES, hands } from './studio.ts';

const pages = usePractice(async () => {
  const site = await startPracticeSite({ token: 'test-token' });
  const set = site.data.rows('sets')[0] ?? expect.fail();
  const buzz = (value: number) => ({ type: 'pavlok', stimulus: 'vibe', value });
  const rule = (id: number, giftName: string, steps: object[]) =>
    site.data.save('actions', {
      ...site.data.rows('actions').find(({ set_id }) => set_id === set.id),
      ...{ id, name: giftName, enabled: 1, repeat_count: 1, device: 'pavlok' },
      trigger_json: { type: 'gift', data: { giftName } },
      params_json: { steps },
    });
  rule(901, 'Rose', [buzz(40)]);
  const wait = (sec: number) => ({ type: 'wait', sec });
  rule(902, 'Galaxy', [buzz(50), wait(1), buzz(55), wait(600), buzz(60)]);
  return { site, name: String(set.name), url: site.url, kept: AT_GAMES, close: site.close };
});

test('a gift buzzes the wristband that the tab holds, and a cancel ends it', async () => {
  const { site, name } = pages.practice;
  const press = async (event: string, payload = {}) => {
    const headers = { 'content-type': 'application/json' };
    const body = JSON.stringify({ event, payload });
    const answer = await fetch(`${site.url}/phone/press`, { method: 'POST', headers, body });
    return ((await answer.json()) as { message: string }).message;
  };
  const strengths = () =>
    site.requests
      .filter(({ path }) => path.startsWith('/wristbands/'))
      .flatMap(({ body }) => (body as { felt?: number[] }).felt?.[2] ?? []);

  const page = await pages.open('/auth/google/web', { width: 1280, height: 800 });
  const editor = hands(page);
  await editor.openSet(name);
  await expect.poll(editor.beside).toContain('このタブを開いている間だけ使えます');
  expect(await press('site:gift', { name: 'Rose' })).toContain('タブがありません');

  await editor.onPanel('Pavlok', 'Pavlokとつなぐ');
  await expect.poll(editor.beside).toContain('つながっています（Pavlok-3-7A1F）');
  await expect.poll(() => press('site:gift', { name: 'Rose' })).toBe('');
  // The first says that the wristband is there.
  expect(strengths()).toEqual([30, 40]);

  // As in a tab behind the game: its own timers go off once a minute.
  await inPage(
    page,
    '(own => { window.setTimeout = (run, ms, ...data) => own(run, ms && 60_000, ...data) })(setTimeout)',
  );
  const galaxy = press('site:gift', { name: 'Galaxy' });
  await expect.poll(strengths).toEqual([30, 40, 50, 55]);
  await press('site:stop');
  expect(await galaxy).toBe('腕輪は最後まで動きませんでした');

  // The site can't be reached, and with it the practice wristband is gone.
  site.answer('/wristbands/Pavlok-3-7A1F', { status: 503 });
  await editor.onPanel('Pavlok', '試す（弱い振動）');
  await expect.poll(editor.beside).toContain('Pavlok の接続が切れました');
  await expect.poll(() => press('site:gift', { name: 'Rose' })).toContain('タブがありません');
  expect(strengths().filter((strength) => strength > 55)).toEqual([]);
});
