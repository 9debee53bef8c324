import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { StreamerData } from '../../src/rules/editor/streamer-data.ts';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from '../editor/studio.ts';
import { signIn } from '../sign-in.ts';
import { openEarlier } from './open-page.ts';

/** The practice site's template with a world and plugins. */
const VILLAGE = 1;

const program = usePractice(startStudio);

async function openSets() {
  const page = await openEarlier(program, 'streamer');
  const streamer = hands(page);
  await streamer.press('ゲーム');
  return streamer;
}

/** Another page of the streamer's, which changes things meanwhile. */
async function elsewhere() {
  const line = (await signIn(program.practice.url)).connect();
  const next = () => new Promise<StreamerData>((resolve) => line.once('streamerUpdate', resolve));
  const { sets } = await next();
  return {
    sets,
    /** Resolves when all pages have been told. */
    async change(command: string, payload: object) {
      const told = next();
      line.emit(command, payload);
      await told;
    },
    leave: () => line.close(),
  };
}

const typedIn = (page: Page) => page.getByRole('textbox', { name: 'セット名' });

test('a set gets its name on its card and in its title, whatever changes meanwhile', async () => {
  const { page, press, card, title, setNames, openSet, goBack, onCard } = await openSets();
  const { sets, change, leave } = await elsewhere();
  const [named, next] = sets.filter(({ isFavorite }) => !isFavorite);
  await card(named?.name ?? '')
    .getByRole('heading')
    .getByRole('button')
    .dblclick();
  await page.keyboard.type('<b>夏');
  // It changes places with the one below.
  await change('renameSet', { setId: next?.id, name: '冬' });
  await card('冬').waitFor();
  await page.keyboard.type('</b>');
  await page.keyboard.press('Enter');
  await expect.poll(setNames).toContain('<b>夏</b>');

  await openSet('<b>夏</b>');
  expect(await title()).toBe('<b>夏</b>');
  await press('名前を変更');
  await page.keyboard.type('秋');
  await change('renameSet', { setId: named?.id, name: '梅雨' });
  await page.locator('.page-log').click();
  expect(await typedIn(page).inputValue()).toBe('秋');
  await press('保存');
  expect(await title()).toBe('秋');
  await press('名前を変更');
  await page.keyboard.type('春');
  await press('キャンセル');
  expect(await title()).toBe('秋');

  await goBack();
  await onCard('秋', '削除');
  await press('削除する');
  await card('秋').waitFor({ state: 'detached' });
  leave();
});

test('a set goes out as a code and comes back as another; a broken code stays in its field', async () => {
  const { page, press, card, title, onCard, goBack } = await openSets();
  const name = 'はじめてのマイクラ耐久（5勝で終われる）';
  await onCard(name, '共有コードを書き出す');
  await page.getByText(`セット「${name}」の共有コード（14アクション）`).waitFor();
  const code = await page.getByRole('textbox', { name: '共有コード' }).inputValue();
  await page.keyboard.press('Escape');

  await press('共有コードを取り込む');
  const pasted = page.getByRole('dialog').getByRole('textbox');
  const take = () => page.getByRole('dialog').getByRole('button', { name: '取り込む', exact: true }).click();
  await take();
  await page.locator('.field-wrong', { hasText: '共有コードを貼り付けてください' }).waitFor();
  await pasted.fill(code.slice(0, 500));
  await take();
  await page.getByText('共有コードが壊れています（解凍できません）').waitFor();
  expect(await pasted.inputValue()).toBe(code.slice(0, 500));
  await pasted.fill(code);
  await take();
  await expect.poll(title).toBe(`${name}（取り込み）`);
  await goBack();
  await card(`${name}（取り込み）`).getByText('14 アクション').waitFor();
});

test('a set whose world comes later says so, and a new version waits for a press', async () => {
  const { page, press, news, title } = await openSets();
  const own = await signIn(program.practice.url);
  const answer = await own.ask(`templates/${VILLAGE}/share-code`);
  const { share_code } = (await answer.json()) as { share_code: string };
  await press('共有コードを取り込む');
  await page.getByRole('dialog').getByRole('textbox').fill(share_code);
  await page.getByRole('dialog').getByRole('button', { name: '取り込む', exact: true }).click();
  await expect.poll(title).toBe('サバイバル耐久');
  await expect.poll(news).toContain('プラグイン/ワールドの準備が完了しました');

  program.practice.toServer({ type: 'update-downloaded', version: '2.0.0' });
  await expect.poll(news).toContain('新しいバージョン v2.0.0 の準備ができました');
  await press('再起動して適用');
  await expect.poll(() => program.practice.toShell).toContainEqual({ type: 'apply-update' });
});

test('the list says whose game runs, and a reset that a live forbids says why', async () => {
  const { page, press, card, openSet, title } = await openSets();
  const { sets, change, leave } = await elsewhere();
  const [, second] = sets;
  const name = second?.name ?? '';
  await page.route('**/api/mc-server/info', (route) =>
    route.fulfill({ json: sets.map(({ id }) => ({ setId: id, status: id === second?.id ? 'starting' : 'stopped' })) }),
  );
  const refusal = 'いま「別のセット」で配信中です。';
  await page.route('**/api/mc-server/reset', (route) =>
    route.fulfill({ status: 409, json: { error: 'live-set-mismatch', message: refusal } }),
  );
  await change('createSet', { name: 'もう一つ' });
  await card(name).getByText('マイクラ起動中').waitFor();
  expect(await page.getByText('マイクラ起動中').count()).toBe(1);

  await openSet(name);
  await expect.poll(title).toBe(name);
  await press('ワールドリセット');
  const question = page.getByRole('alertdialog');
  await question.getByText(`「${name}」のワールドを初期状態に戻します。`).waitFor();
  await question.getByRole('button', { name: 'ワールドリセット' }).click();
  await question.getByText(`リセット失敗: ${refusal}`).waitFor();
  expect(await question.getByRole('button').allTextContents()).toEqual(['OK']);
  leave();
});
