/** What a rule is put together from in the first editor: its sound, the lamps, and parts that others have made. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { environmentFor } from '../../practice/preload.ts';
import { startPracticeRoom } from '../../practice/room/index.ts';
import { playMelody } from '../../practice/site/media/sounds.ts';
import type { StreamerData } from '../../src/rules/editor/streamer-data.ts';
import { inPage, usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { closeLater } from '../server.ts';
import { signIn } from '../sign-in.ts';
import { openEarlier } from './open-page.ts';

const program = usePractice(async () => {
  const room = await startPracticeRoom();
  const studio = await startStudio({ env: environmentFor(room.hosts), switchbot: room.switchbot });
  return Object.assign(studio, { room });
});

/** Opens a new set with rules of these names. */
async function openRules(name: string, rules: readonly string[]) {
  const own = await signIn(program.practice.url);
  const other = own.connect();
  closeLater(other);
  let pushed: StreamerData | undefined;
  other.on('streamerUpdate', (data) => {
    pushed = data;
  });
  const setId = await other.emitWithAck('createSet', { name });
  for (const rule of rules) {
    const action = { setId, name: rule, triggerType: 'custom', triggerData: {}, commands: ['say hi'] };
    other.emit('saveAction', { username: 'local-user', action });
  }
  const page = await openEarlier(program, 'streamer');
  const editor = hands(page);
  await editor.press('ゲーム');
  await editor.openSet(name);
  return {
    ...editor,
    own,
    window: page
      .getByRole('dialog')
      .filter({ has: page.getByRole('heading') })
      .last(),
    /** As the server has it by now. */
    stored: (rule: string) =>
      pushed?.sets.find(({ id }) => id === setId)?.actions.find((action) => action.name === rule),
  };
}

/** Notes which sounds play, for nobody hears them here. */
const listen = (page: Page) =>
  inPage(
    page,
    `(() => {
      window.playing = new Set();
      const { play, pause } = HTMLMediaElement.prototype;
      HTMLMediaElement.prototype.play = function () { playing.add(this); return play.call(this); };
      HTMLMediaElement.prototype.pause = function () { playing.delete(this); return pause.call(this); };
    })()`,
  );
const heard = (page: Page) =>
  inPage(page, '[...playing].map(({ src, volume }) => [decodeURI(src).split("/").at(-1), volume])');

test('a rule gets a sound from a list, an address or a file, and one that comes late ends in its own rule', async () => {
  const { page, card, press, window, stored, ...editor } = await openRules('音をつける', ['笛', '鐘']);
  const openSound = (rule: string) =>
    card(rule)
      .getByTitle(/^オーディオを/)
      .click();
  await listen(page);
  await openSound('笛');
  await press('ライブラリ');
  await window.getByRole('searchbox').fill('笛 2');
  await window.getByText('笛 25').waitFor();
  await window.getByRole('button', { name: '試聴' }).nth(1).click();
  expect(await heard(page)).toEqual([['笛 20.wav', 0.7]]);
  await window.getByRole('slider').fill('30');
  expect(await heard(page)).toEqual([['笛 20.wav', 0.3]]);
  await window.getByRole('button', { name: '選択' }).nth(1).click();
  await card('笛').getByTitle('オーディオを変更').getByText('30%').waitFor();
  const url = expect.stringMatching(/^http.*\.wav$/);
  expect(stored('笛')?.audio).toEqual({ url, file: null, name: '笛 20', volume: 30, kind: 'library' });
  expect(await heard(page)).toEqual([]);

  await openSound('笛');
  await press('音声を外す');
  await expect.poll(() => stored('笛')?.audio).toBeNull();
  await expect.poll(editor.news).toContain('オーディオを外しました');

  // A name of its own stays, whatever comes after it.
  await openSound('笛');
  const [address, name] = [window.getByLabel(/^音源URL/), window.getByLabel(/^曲名/)];
  await address.fill(`${program.practice.url}/%E9%90%98.MP3?a=1/2`);
  expect(await name.inputValue()).toBe('鐘');
  await press('試聴');
  await press('OK');
  await name.fill('お祝い');
  await address.fill(`${program.practice.url}/b.mp3`);
  expect(await name.inputValue()).toBe('お祝い');
  await press('閉じる');
  await page.getByRole('alertdialog').getByRole('button', { name: '閉じる' }).click();

  // The file is read while the next rule's window is open already.
  await inPage(
    page,
    `(() => {
      const { readAsDataURL } = FileReader.prototype;
      FileReader.prototype.readAsDataURL = function (file) { window.readNow = () => readAsDataURL.call(this, file); };
    })()`,
  );
  await openSound('鐘');
  const file = { name: 'Gong.WAV', mimeType: 'audio/wav', buffer: Buffer.from(playMelody('gong')) };
  await editor.chooseFile(() => press('ファイルを選択'), file);
  await press('保存');
  await press('閉じる');
  await openSound('笛');
  await inPage(page, 'readNow()');
  const kept = { url: null, file: expect.stringMatching(/^\/action-files\/\w+\.wav$/), volume: 100, kind: 'local' };
  await expect.poll(() => stored('鐘')?.audio).toEqual({ ...kept, name: 'Gong' });
  expect(stored('笛')?.audio).toBeNull();
});

test('a rule moves the lamps of the room, and keeps those that can’t be asked for now', async () => {
  const { switchbot } = program.practice.room;
  const { own, press, card, onCard, window, stored } = await openRules('部屋を動かす', ['暗くなる']);
  const editRule = () => card('暗くなる').getByRole('heading').click();
  await editRule();
  await press('SwitchBot');
  await window.getByText('トークンと秘密鍵を先に保存してください（保存済みの機器は保持されます）').waitFor();
  await press('操作');
  await press('キャンセル');

  await own.ask('switchbot/config', switchbot.keys);
  await editRule();
  await press('SwitchBot');
  await press('操作');
  await window.getByLabel('機器').selectOption({ label: '机のライト (Color Bulb)' });
  await window.getByLabel('動作').selectOption({ label: '明るさ' });
  await window.getByLabel('明るさ').fill('20');
  await press('シーン');
  await window.getByRole('combobox', { name: 'シーン' }).selectOption({ label: '停電' });
  await press('ON→待機→OFF');
  const unowned = await window.locator('optgroup[label^="未所持"]').first().locator('option').allTextContents();
  expect(unowned).toContain('（未所持）Curtain');
  expect(unowned).not.toContain('（未所持）Color Bulb');
  await press('保存');
  const order = { type: 'command', deviceId: 'E8A1', deviceType: 'Color Bulb', parameter: null };
  const steps = [
    { ...order, command: 'setBrightness', parameter: '20' },
    { type: 'scene', sceneId: 'S1', sceneName: '停電' },
    { ...order, command: 'turnOn' },
    { type: 'wait', sec: 3 },
    { ...order, command: 'turnOff' },
  ];
  await expect.poll(() => stored('暗くなる')).toMatchObject({ device: 'switchbot', commands: [], steps });
  await onCard('暗くなる', '実行');
  const done = () => switchbot.done.filter(({ deviceId }) => deviceId === 'E8A1').map(({ command }) => command);
  await expect.poll(done, { timeout: 20_000 }).toEqual(['setBrightness', 'turnOff', 'turnOn', 'turnOff']);

  switchbot.requestsLeft = 0;
  await editRule();
  await window.getByText('保存済み: E8A1 (Color Bulb)').first().waitFor({ state: 'attached' });
  await window.getByText('保存済み: 停電').waitFor({ state: 'attached' });
  switchbot.requestsLeft = 1000;
});

test('a new rule takes what ready-made ones do, which can be tried first', async () => {
  const page = await openEarlier(program, 'streamer');
  const { press, openSet, card } = hands(page);
  await press('ゲーム');
  await openSet('はじめてのマイクラ耐久（5勝で終われる）');
  await page.getByRole('button', { name: 'アクションを追加' }).first().click();
  await press('カスタム');
  await press('コマンド部品ギャラリー');
  const gallery = page.getByRole('dialog', { name: 'コマンド部品ギャラリー' });
  const onPart = (name: string, button: string | RegExp) =>
    gallery.getByRole('article').filter({ hasText: name }).getByRole('button', { name: button }).click();

  // Its own way to play shows first, among all of its game.
  await onPart('夜が来る', '実行');
  await onPart('夜が来る', /^\ds$/);
  await onPart('略奪隊', '実行');
  await gallery.getByRole('button', { name: '建築' }).click();
  await gallery.getByText('この種別のテンプレートがありません').waitFor();
  await gallery.getByRole('button', { name: 'アスレチック' }).click();
  await onPart('跳躍力', '追加');
  await gallery.getByRole('button', { name: 'サバイバル' }).click();
  await onPart('夜が来る', '追加');
  await gallery.getByTitle('閉じる').click();
  await press('保存');
  await card('跳躍力').waitFor();
  await page.getByText('ギャラリー実行').waitFor();
  expect(await page.getByText('ギャラリー実行').count()).toBe(1);

  const line = (await signIn(program.practice.url)).connect();
  closeLater(line);
  const { sets } = await new Promise<StreamerData>((resolve) => line.once('streamerUpdate', resolve));
  const commands = ['effect give {player} jump_boost 10 2', 'time set night', 'summon zombie ~3 ~ ~'];
  const rules = sets.flatMap(({ actions }) => actions);
  expect(rules.find(({ name }) => name === '跳躍力')?.commands).toEqual(commands);
});
