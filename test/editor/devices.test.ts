/** Lamps, the wristband and PC games, from their first set-up to the gift that reaches them. */
import { expect, test } from 'vitest';
import { MODS, practiceSteam } from '../../practice/pc-games/steam.ts';
import { environmentFor } from '../../practice/preload.ts';
import { startPracticeRoom } from '../../practice/room/index.ts';
import { roomEvening } from '../../practice/site/data/room-evening.ts';
import type { ServerToShell, ShellToServer } from '../../src/common/process-messages.ts';
import { usePractice } from '../browser.ts';
import { freePort, testFolder } from '../server.ts';
import { hands, startStudio } from './studio.ts';

const studio = usePractice(async () => {
  const room = await startPracticeRoom();
  const folder = testFolder();
  const [gamePort, modPort] = [await freePort(), await freePort()];
  const env = {
    ...environmentFor(room.hosts),
    PROGRAM_LAUNCHER: process.execPath,
    MODS_SRC: MODS,
    STEAM_DIR: practiceSteam(folder),
    PRACTICE_GAME_PORT: String(gamePort),
    PRACTICE_MOD_PORT: String(modPort),
    PRACTICE_GAME_ENDS: 'with the program',
  };
  const started = await startStudio({ env, switchbot: room.switchbot, prepare: roomEvening, asShell });
  return Object.assign(started, { room });
});

const wristband = { id: '0A:11', name: 'Pavlok-3' };
const away = { state: 'disconnected', name: '' };
/** What the shell says of the wristband, one thing after the other. */
const said: object[] = [
  { ok: false, needChoice: true, devices: [wristband], ...away },
  { ok: false, ...away, error: 'NotFoundError: No devices found' },
  { ok: true, state: 'connected', name: wristband.name },
];
let now: object = away;
const asked: object[] = [];

function asShell(message: ServerToShell, reply: (message: ShellToServer) => void) {
  if (message.type === 'pick-folder') reply({ type: 'pick-folder-result', id: message.id, path: '/nowhere' });
  if (message.type === 'pavlok-status') reply({ type: 'pavlok-result', id: message.id, result: { ...now } });
  if (message.type === 'pavlok') reply({ type: 'pavlok-result', id: message.id, result: { ok: false } });
  if (message.type === 'pavlok-disconnect') {
    now = away;
    reply({ type: 'pavlok-result', id: message.id, result: { ok: true } });
  }
  if (message.type !== 'pavlok-connect') return;
  asked.push({ ...message, id: '' });
  now = said.shift() ?? now;
  reply({ type: 'pavlok-result', id: message.id, result: now });
}

const SET = '部屋もゲームもギフトしだい';
const SLOW = { timeout: 20_000 };

async function openSet() {
  const editor = hands(await studio.open('/', { width: 1280, height: 1400 }));
  await editor.openSet(SET);
  const panel = (title: string) =>
    editor.page.locator('.panel', { has: editor.page.getByText(title, { exact: true }) });
  return { ...editor, panel };
}

test('a lamp is set up, put into a rule and dimmed', async () => {
  const editor = await openSet();
  const { page, press } = editor;
  const { keys, devices, done } = studio.practice.room.switchbot;
  await page.getByRole('banner').getByRole('button', { name: '設定', exact: true }).click();
  await press('トークンを設定');
  await press('クリア');
  // Pressed twice, it leaves the panel below the question open.
  await page.getByRole('button', { name: '削除する' }).dblclick();
  await press('トークンを設定');
  await page.getByLabel('SwitchBot APIトークン').fill(keys.token);
  await page.getByLabel('SwitchBot 秘密鍵').fill(keys.secret);
  await press('保存');
  await press('ボット一覧を取得');
  await expect.poll(() => page.getByRole('listitem').allTextContents()).toContain('机のライト (Color Bulb)');
  await page.keyboard.press('Escape');

  await page.getByText('腕輪がふるえる').last().click();
  await page.getByRole('dialog').getByRole('button', { name: '追加', exact: true }).click();
  await press('リアル');
  await page.getByRole('button', { name: 'SwitchBot' }).click();
  await page.getByLabel('機器').selectOption({ label: '机のライト (Color Bulb)' });
  await page.getByLabel('動作').selectOption({ label: '明るさ' });
  await page.getByLabel('明るさ').fill('250');
  await press('保存');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  await page.getByRole('article').filter({ hasText: '腕輪がふるえる' }).getByRole('button', { name: '実行' }).click();
  // The wristband before it is away, and costs its own step.
  await expect.poll(() => done, SLOW).toEqual([{ deviceId: 'E8A1', command: 'setBrightness', parameter: '100' }]);
  expect(devices[0]?.state).toMatchObject({ brightness: 100 });
});

test('a PC game and a mod are installed, started and reached, and the mod goes again', async () => {
  const { panel, news } = await openSet();
  const game = panel('Quakefold');
  const mod = panel('Selvedge');
  await game.getByRole('button', { name: 'ゲームを入れる' }).click();
  await mod.getByRole('button', { name: 'Mod を入れる' }).click();
  await expect.poll(news).toContain('ゲームを起動し直すと効きます');
  await game.getByRole('button', { name: '起動して遊ぶ' }).click();
  await mod.getByRole('button', { name: '起動して遊ぶ' }).click();
  await expect.poll(() => game.textContent(), SLOW).toContain('起動しています（1.0.0）');

  await mod.getByRole('button', { name: 'Mod を削除' }).click();
  await expect.poll(news).toContain('ゲームを起動し直すと元に戻ります');
  await expect.poll(() => mod.textContent(), SLOW).toContain('Mod 1.0.0 が入っていません');
  await mod.getByRole('button', { name: '場所を選ぶ' }).click();
  await expect.poll(news).toContain('このフォルダに Selvedge.mts がありません');
});

test('the streamer says which wristband is the right one, and hears why it doesn’t come', async () => {
  const { panel, news } = await openSet();
  const pavlok = panel('Pavlok');
  await pavlok.getByRole('button', { name: 'Pavlokとつなぐ' }).click();
  const own = pavlok.getByRole('button', { name: 'Pavlok-3 につなぐ' });
  await own.click();
  await expect.poll(news).toContain('Pavlok のボタンを押して起こし');
  await pavlok.getByRole('button', { name: 'Pavlokとつなぐ' }).click();
  await expect.poll(() => pavlok.textContent()).toContain('つながっています（Pavlok-3）');
  expect([await own.count(), await pavlok.getByRole('button', { name: '試す（弱い振動）' }).count()]).toEqual([0, 1]);
  const connect = { type: 'pavlok-connect', id: '' };
  expect(asked).toEqual([connect, { ...connect, deviceId: wristband.id }, connect]);
  // Too many gifts hurt.
  await pavlok.getByRole('button', { name: '切る' }).click();
  await expect.poll(() => pavlok.textContent()).toContain('未接続');
});
