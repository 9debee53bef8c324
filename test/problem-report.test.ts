/** What the makers get to see when something went wrong, and what they never see. */
import { mkdirSync, openSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { earlierEvenings } from '../practice/site/data/earlier-evenings.ts';
import { type PracticeSite, startPracticeSite } from '../practice/site.ts';
import { fetch } from './fetch.ts';
import { cleanUp, startTestServer, type TestServer } from './server.ts';

let site: PracticeSite;
let server: TestServer;
beforeAll(async () => {
  site = await startPracticeSite({ token: 'test-token' });
  earlierEvenings(site.data);
  server = await startTestServer({ env: { QVR_SITE_URL: site.url } });
});
afterAll(async () => {
  await cleanUp();
  await site.close();
});

async function report(memo: string) {
  const answer = await fetch(`${server.url}/api/web/bug-report`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ memo, clientLog: 'not asked for' }),
  });
  return { status: answer.status, data: await answer.json() };
}

const sent = () => {
  const { body } = site.requests.findLast(({ path }) => path === '/api/bug-report') ?? {};
  const { logs, ...rest } = body as { logs: string; meta: object; settings: { actions: object[] }[] };
  return { ...rest, text: gunzipSync(Buffer.from(logs, 'base64')).toString() };
};

test('a report has the newest logs’ ends, the game’s telling lines and the rules, and no secret', async () => {
  const megabytes = 1024 * 1024;
  const end = '[ui] 送信 test-token 失敗\n';
  const log = openSync(join(server.userData, 'logs', 'session-20200102-000000.log'), 'w');
  writeSync(log, `beginning\n`);
  writeSync(log, end, 200 * megabytes);
  writeFileSync(join(server.userData, 'logs', 'session-20200101-000000.log'), 'too old');
  const activeSet = async () => (await fetch(`${server.url}/api/web/active-set`)).json();
  await expect.poll(activeSet).toEqual({ setId: 1 });
  const folder = join(server.userData, 'servers', '1', 'logs');
  mkdirSync(folder, { recursive: true });
  const lines = Array.from({ length: 300 }, (_, line) => `[AsPlayerBridge] ${line} test-token\nchat ${line}\n`);
  writeFileSync(join(folder, 'latest.log'), lines.join(''));

  expect(await report('あ'.repeat(3000))).toEqual({
    status: 200,
    data: { success: true, reportId: expect.stringMatching(/^practice-/) },
  });
  const { text, meta, settings } = sent();
  expect(text.length).toBeLessThan(6 * megabytes);
  expect(text).toMatch(/^===== session-20200102-000000\.log =====\n…\(先頭省略\)…\n/);
  expect(text).toContain('[ui] 送信 *** 失敗\n');
  expect(text).toMatch(/===== session-20\d{6}-\d{6}\.log =====\n\[.*ログ開始/);
  expect(text).not.toMatch(/beginning|too old|test-token|chat 299/);
  expect(text.match(/\[AsPlayerBridge\] \d+/g)).toHaveLength(200);
  expect(text).toContain('[AsPlayerBridge] 299 ***\n');
  expect(meta).toMatchObject({ appVersion: expect.stringMatching(/^\d/), reportNote: 'あ'.repeat(2000) });
  expect(settings[0]?.actions[0]).toMatchObject({ triggerType: 'gift', triggerData: expect.anything() });
});

test('a report that doesn’t arrive is told, and the reason is in the log', async () => {
  // The second one comes from whoever stands in for the site.
  for (const answer of [{ status: 500 }, { status: 200 }]) {
    site.answer('/api/bug-report', answer);
    expect(await report('')).toEqual({
      status: 502,
      data: { error: '送信に失敗しました。時間をおいて再度お試しください' },
    });
  }
  site.answer('/api/bug-report', { status: 200, json: { id: 7 } });
  expect((await report('')).data).toEqual({ success: true, reportId: 7 });
  expect(server.sessionLog()).toContain('不具合報告の送信に失敗: HTTP 500');
});
