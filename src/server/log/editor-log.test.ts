import type { AddressInfo } from 'node:net';
import express from 'express';
import { expect, test } from 'vitest';
import { fetch } from '../../../test/fetch.ts';
import type { Services } from '../services.ts';
import { createEditorLog, type EditorLog, mountEditorLog } from './editor-log.ts';

test('the editor gets the newest 300 lines, then only what is new', async () => {
  const editorLog = createEditorLog();
  const app = express();
  const gate = {
    requireAuth: (_req: unknown, _res: unknown, next: () => void) => next(),
  } as unknown as Services['gate'];
  mountEditorLog(app, { editorLog, gate });
  const server = app.listen(0, '127.0.0.1');
  await new Promise((listening) => server.once('listening', listening));
  const ask = async (query: string): Promise<ReturnType<EditorLog['webEditorLogSince']>> => {
    const answer = await fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}/api/web/app-log${query}`);
    expect(answer.headers.get('cache-control')).toBe('no-store');
    return answer.json() as never;
  };
  try {
    for (let line = 1; line <= 301; line++) editorLog.pushWebEditorLog(`line ${line}`);
    const all = await ask('');
    expect(all).toMatchObject({ appConnected: true, lastId: 301 });
    expect(all.lines).toHaveLength(300);
    expect(all.lines[0]).toEqual({ msg: 'line 2', at: expect.stringMatching(/^\d{4}-.*Z$/) });
    expect(await ask('?since=no-number')).toEqual(all);
    expect((await ask('?since=300')).lines).toMatchObject([{ msg: 'line 301' }]);
    expect(await ask('?since=301')).toEqual({ appConnected: true, lines: [], lastId: 301 });
  } finally {
    server.close();
  }
});
