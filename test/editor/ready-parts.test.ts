import { expect, test, vi } from 'vitest';
import { asRecord } from '../../src/rules/values.ts';
import { usePractice } from '../browser.ts';
import { hands, startStudio } from './studio.ts';

const program = usePractice(startStudio);

test('a rule is made of what a ready-made one does, and of nothing that came too late', async () => {
  const { site } = program.practice;
  const page = await program.open('/', { width: 1280, height: 900 });
  const { openSet, press } = hands(page);
  await openSet('はじめてのマイクラ耐久（5勝で終われる）');
  await page.getByTitle('アクションを追加').first().click();
  site.answer('/api/web/templates/1/share-code', { onItsWayMs: 500 });
  await press('テンプレート');
  const gallery = page.getByRole('dialog', { name: 'コマンド部品ギャラリー' });
  const part = (name: string) => gallery.getByRole('article').filter({ hasText: name });
  await gallery.getByRole('button', { name: 'アスレチック' }).click();
  await part('跳躍力').waitFor();
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(await gallery.getByRole('article').count()).toBe(3);
  site.answer('/api/web/templates/1/share-code', null);

  await part('大地が怒る').getByRole('button', { name: '追加' }).click();
  await gallery.getByRole('button', { name: 'サバイバル' }).click();
  await part('夜が来る').getByRole('button', { name: '追加' }).dblclick();
  await gallery.getByTitle('閉じる').click();
  await press('保存');
  await vi.waitFor(() => {
    const rule = site.data.rows('actions').find(({ name }) => name === '大地が怒る');
    const { description, image, steps } = asRecord(rule?.params_json);
    expect({ description, image, steps }).toMatchObject({
      description: '揺れたあと、運が試されます',
      image: expect.stringMatching(/^\/oi\//),
      steps: [
        { type: 'game', game: 'quakefold', pick: 'tremor', amount: 2 },
        { type: 'roulette', rouletteTagId: null, seconds: 20 },
        { type: 'command', command: 'time set night' },
        { type: 'wait' },
        { type: 'command' },
        { type: 'wait' },
      ],
    });
  });
});
