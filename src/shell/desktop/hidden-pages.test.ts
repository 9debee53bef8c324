import { expect, test } from 'vitest';
import type { Browser } from './browser-pipe.ts';
import { createHiddenPages } from './hidden-pages.ts';

test('a page is tidied up whenever it has been told much, and not for each sentence', async () => {
  const orders: string[] = [];
  const answer = { targetId: '1', sessionId: '1', result: { value: 'function' } };
  const browser = {
    async send(method: string) {
      orders.push(method);
      return answer;
    },
    end() {},
  } as Browser;
  const page = await createHiddenPages(browser).open({ address: '', onMessage() {}, onLost() {} });
  for (let sentence = 0; sentence < 5; sentence++) page.send({ wav: 'x'.repeat(9_000_000) });
  expect(orders.filter((method) => method === 'HeapProfiler.collectGarbage')).toHaveLength(1);
});
