/** Pictures and sounds of rules: each ends in the rule that it was chosen for, or nowhere. */
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import type { Answer } from '../../practice/answers.ts';
import { playMelody } from '../../practice/site/media/sounds.ts';
import { asRecord } from '../../src/rules/values.ts';
import { inPage, usePractice } from '../browser.ts';
import { fetch } from '../fetch.ts';
import { hands, startStudio } from './studio.ts';

const program = usePractice(startStudio);
const SET = 'はじめてのマイクラ耐久（5勝で終われる）';

async function openRules(before?: (page: Page) => Promise<unknown>) {
  const page = await program.open('/', { width: 1280, height: 900, ...(before && { before }) });
  const editor = hands(page);
  await editor.openSet(SET);
  const dialog = (name: string | RegExp) => page.getByRole('dialog', { name });
  return {
    ...editor,
    page,
    dialog,
    async openSound(rule: string) {
      await editor
        .card(rule)
        .getByTitle(/オーディオを/)
        .click();
      return dialog('オーディオを選択');
    },
    /** Presses the button and chooses the file. */
    bring: (button: string, name: string, mimeType: string, content: string | Buffer) =>
      editor.chooseFile(() => editor.press(button), { name, mimeType, buffer: Buffer.from(content) }),
  };
}

/** What the member site has stored of a rule. */
function stored(name: string) {
  const row = program.practice.site.data.rows('actions').find((rule) => rule.name === name);
  return asRecord(row?.params_json);
}

/** Notes which sounds play, for nobody hears them here. */
async function listen(page: Page) {
  await page.addInitScript(`
    window.playing = new Set();
    const { play, pause } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () { playing.add(this); return play.call(this); };
    HTMLMediaElement.prototype.pause = function () { playing.delete(this); return pause.call(this); };
  `);
}
const heard = (page: Page) =>
  inPage<unknown[]>(page, '[...playing].map(({ src, volume }) => [decodeURI(src).split("/").at(-1), volume])');

test('a sound is heard before it is chosen, one at a time, and then belongs to the rule', async () => {
  const { page, dialog, openSound, press, card } = await openRules(listen);
  const window = await openSound('ニワトリが降ってくる');
  await press('ライブラリ');
  await window.getByText('他 50 件…検索で絞り込んでください').waitFor();
  await window.getByRole('searchbox').fill('笛 2');
  const row = (button: string, place: number) => window.getByRole('button', { name: button }).nth(place).click();
  await window.getByText('笛 25').waitFor();
  await row('試聴', 0);
  await row('試聴', 1);
  expect(await heard(page)).toEqual([['笛 20.wav', 0.7]]);
  await window.getByRole('slider').fill('0');
  await row('選択', 1);
  await dialog('オーディオを選択').waitFor({ state: 'detached' });
  expect(await heard(page)).toEqual([]);
  const url = expect.stringMatching(/^\/wa\/1\/[0-9a-f]{64}\.wav$/);
  expect(stored('ニワトリが降ってくる').sound).toEqual({ url, name: '笛 20', volume: 0 });
  await card('ニワトリが降ってくる').getByTitle('オーディオを変更').getByText('0%').waitFor();
});

test('a sound that is still on its way when it is saved ends in its own rule, one that is left alone nowhere', async () => {
  const { site } = program.practice;
  const editor = await openRules();
  const chooseSound = (name: string) => editor.bring('ファイルを選択', name, 'audio/wav', playMelody(name));
  const leaveUnsaved = async () => {
    await editor.press('閉じる');
    await editor.page.getByRole('alertdialog').getByRole('button', { name: '閉じる' }).click();
    await editor.dialog('オーディオを選択').waitFor({ state: 'detached' });
  };
  site.answer('/api/web/overlay-audio', { onItsWayMs: 700 });
  await editor.openSound('ハートを回復');
  await chooseSound('left.wav');
  await leaveUnsaved();
  await editor.openSound('焼き鳥の差し入れ');
  await chooseSound('overtaken.wav');
  await chooseSound('kept.wav');
  await editor.press('保存');
  await editor.press('閉じる');
  await vi.waitFor(
    () => expect(stored('焼き鳥の差し入れ').sound).toMatchObject({ name: 'kept.wav', volume: 100 }),
    5000,
  );
  expect(stored('ハートを回復').sound).toBeUndefined();
  // Its name is the new file's, until the streamer gives it one.
  const naming = await editor.openSound('焼き鳥の差し入れ');
  const name = naming.getByLabel(/^曲名/);
  await chooseSound('newer.wav');
  await expect.poll(() => name.inputValue()).toBe('newer.wav');
  await name.fill('お祝い');
  await chooseSound('newest.wav');
  await naming.getByText('✓ newest.wav').waitFor();
  expect(await name.inputValue()).toBe('お祝い');
  await leaveUnsaved();

  site.answer('/api/web/overlay-audio', { status: 413, json: { error: 'full', message: '容量がいっぱいです' } });
  const window = await editor.openSound('焼き鳥の差し入れ');
  await chooseSound('refused.wav');
  await window.getByText('容量がいっぱいです').waitFor();
  await editor.press('保存');
  await editor.dialog('オーディオを選択').waitFor({ state: 'detached' });
  expect(stored('焼き鳥の差し入れ').sound).toMatchObject({ name: 'kept.wav' });
  await editor.openSound('焼き鳥の差し入れ');
  await editor.press('音声を外す');
  await vi.waitFor(() => expect(stored('焼き鳥の差し入れ').sound).toBeNull());
});

const OWN = '<svg xmlns="http://www.w3.org/2000/svg"/>';

test.each<[string, Answer, string, RegExp | undefined]>([
  ['comes late, is stored with it', { lateMs: 500 }, 'くさい！寄ってくるゾンビ', /^\/oi\//],
  ['is refused leaves the rule as it was', { status: 502, json: { error: 'full' } }, '食べすぎて動けない', undefined],
  ['gets lost leaves the rule as it was', 'cut', 'うしろにクリーパー', undefined],
])('a published picture that %s', async (_, how, rule, picture) => {
  const { site } = program.practice;
  const { page, dialog, card, press } = await openRules();
  await card(rule).getByRole('button', { name: rule }).click();
  site.answer('/api/web/ingest-image', how);
  await press('同梱から選ぶ');
  await dialog('同梱画像から選択').getByRole('button', { name: 'ゾンビ' }).click();
  if (!picture)
    await page
      .getByText(/^画像を取り込めませんでした/)
      .last()
      .waitFor();
  await press('保存');
  await dialog('アクションを編集').waitFor({ state: 'detached' });
  site.answer('/api/web/ingest-image', null);
  expect(stored(rule).image).toEqual(picture && expect.stringMatching(picture));
});

test('the picture that was chosen last stays, and none that was chosen for a rule comes to the next one', async () => {
  const { site } = program.practice;
  const editor = await openRules();
  const { dialog, card, press } = editor;
  const open = (rule: string) => card(rule).getByRole('button', { name: rule }).click();
  const chooseStock = async (name: string) => {
    await press('同梱から選ぶ');
    await dialog('同梱画像から選択').getByRole('button', { name }).click();
  };
  site.answer('/api/web/ingest-image', { lateMs: 800 });
  await open('ダイヤの給料日');
  await chooseStock('ダイヤ');
  await press('キャンセル');
  await open('宇宙旅行（片道）');
  await chooseStock('花火');
  await editor.bring('画像を選ぶ', 'own.svg', 'image/svg+xml', OWN);
  await press('保存');
  await dialog('アクションを編集').waitFor({ state: 'detached' });
  await new Promise((resolve) => setTimeout(resolve, 900));
  site.answer('/api/web/ingest-image', null);
  const picture = await (await fetch(`${site.url}${stored('宇宙旅行（片道）').image}`)).text();
  expect(picture).toBe(OWN);
  expect(stored('ダイヤの給料日').image).toBeUndefined();
});
