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

  // The file is read while the next rule's window is open already.
  await inPage(
    page,
    `(() => {
      const { readAsDataURL } = FileReader.prototype;
      FileReader.prototype.readAsDataURL = function (file) { setTimeout(() => readAsDataURL.call(this, file), 700); };
    })()`,
  );
  await openSound('鐘');
  const file = { name: 'Gong.WAV', mimeType: 'audio/wav', buffer: Buffer.from(playMelody('gong')) };
  await editor.chooseFile(() => press('ファイルを選択'), file);
  await press('保存');
  await press('閉じる');
  await openSound('笛');
  const kept = { url: null, file: expect.stringMatching(/^\/action-files\/\w+\.wav$/), volume: 100, kind: 'local' };
  await expect.poll(() => stored('鐘')?.audio).toEqual({ ...kept, name: 'Gong' });
  expect(stored('笛')?.audio).toBeNull();
});
