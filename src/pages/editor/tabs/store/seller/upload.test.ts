import { expect, test, vi } from 'vitest';
import type { Answer } from '../../../saving/request.ts';
import { uploadWork } from './upload.ts';

const PARTS = {
  start: {},
  photos: [new Blob(['a']), new Blob(['b'])],
  zip: new Blob(['0123456789']),
  video: new Blob(['abcd']),
  isThere: async () => false,
};

type Told = { status?: number; message?: string; [field: string]: unknown };

/** A site that takes everything but what is told here, answer by answer. */
async function upload(told: Record<string, Told[]>, parts: Partial<typeof PARTS> = {}) {
  const asked: string[] = [];
  const news: string[] = [];
  const result = await uploadWork(
    { ...PARTS, ...parts },
    async (_method, path, { body } = {}) => {
      const name = path.replace('upload/', '').replace('5/', '');
      const size = body instanceof Blob ? ` ${await body.text()}` : '';
      asked.push(name + size);
      const from = Number(/from=(\d+)/.exec(path)?.[1]);
      const usual = { id: 5, chunk: 4, received: from + (body instanceof Blob ? body.size : 0) };
      const { status = 200, message = '', ...data } = told[name.replace(/\?.*/, '')]?.shift() ?? (usual as Told);
      return { ok: status === 200, status, message, data } as Answer<object>;
    },
    ({ text }) => news.push(text),
  );
  return { ...result, asked, news };
}

test('photos, zip and video go in their order, the large ones in pieces', async () => {
  const { isTaken, asked, news } = await upload({});
  expect(isTaken).toBe(true);
  expect(asked.join(', ')).toBe(
    'start, thumb a, photo/2 b, zip?from=0 0123, zip?from=4 4567, zip?from=8 89, video?from=0 abcd, finish',
  );
  expect(news.slice(1, -1)).toEqual([29, 57, 71, 100].map((percent) => `送っています… ${percent}%`));
});

test('it goes on from where the site stands', async () => {
  const { isTaken, asked } = await upload({ zip: [{ received: 4 }, { status: 409, received: 2 }] });
  expect(isTaken).toBe(true);
  expect(asked.filter((one) => one.startsWith('zip'))).toEqual([
    'zip?from=0 0123',
    'zip?from=4 4567',
    'zip?from=2 2345',
    'zip?from=6 6789',
  ]);
});

const conflicts = (count: number) => Array.from({ length: count }, () => ({ status: 409, received: 0 }));
const STOPPED = '途中で止まりました。もう一度押してください';

test.each<[what: string, told: Record<string, Told[]>, text: string | null, cancels: number]>([
  ['a refused start', { start: [{ status: 400, message: '名前がありません' }] }, '名前がありません', 0],
  ['a start without the size of a piece', { start: [{ id: 5 }] }, 'アップロードできませんでした', 1],
  ['a refused photo', { 'photo/2': [{ status: 500 }] }, '写真を送れませんでした（2枚目）', 1],
  ['five conflicts', { zip: conflicts(5) }, null, 0],
  ['six conflicts', { zip: conflicts(6) }, STOPPED, 1],
  ['a piece that is taken and not there', { zip: [{ received: 4 }, { received: 4 }] }, STOPPED, 1],
  [
    'a site that falls back again and again',
    { zip: Array.from({ length: 9 }, () => [{ received: 4 }, { status: 409, received: 0 }]).flat() },
    STOPPED,
    1,
  ],
  ['a lost line', { video: [{ status: 0 }] }, '通信が切れました。もう一度押してください', 1],
  ['a refused end', { finish: [{ status: 503 }] }, '確かめられませんでした', 1],
])('%s', async (_what, told, text, cancels) => {
  const { isTaken, asked, ...result } = await upload(told);
  expect([isTaken, asked.filter((one) => one === 'cancel').length]).toEqual([text === null, cancels]);
  if (text !== null) expect(result.text).toBe(text);
});

test('a work that the site has taken is not sent again because its answer got lost', async () => {
  const { isTaken, asked } = await upload({ finish: [{ status: 0 }] }, { isThere: async () => true });
  expect([isTaken, asked.at(-1)]).toEqual([true, 'finish']);
});

test('a zip that was exported again since it was chosen has to be chosen anew', async () => {
  const zip = new File(['0123'], '作品.zip');
  vi.spyOn(zip, 'slice').mockReturnValue({ arrayBuffer: () => Promise.reject(new Error('NotReadableError')) } as never);
  const { text, asked } = await upload({ zip: [{ status: 0 }] }, { zip });
  expect(text).toBe('「作品.zip」は選んだあとで書き換えられています。もう一度選んでください');
  expect(asked.at(-1)).toBe('cancel');
});
