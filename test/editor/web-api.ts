import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { afterAll, beforeAll, vi } from 'vitest';
import { type PracticeSite, startPracticeSite } from '../../practice/site.ts';
import { fetch } from '../fetch.ts';
import { cleanUp, startTestServer, type TestServer } from '../server.ts';

/**
 * For the top of a test file: a server and its member site, as long as the file's tests run, and what the editor's page
 * asks there. `Said` has everything that the answers may hold.
 */
export function useWebApi<Said>() {
  const api = {
    site: undefined as never as PracticeSite,
    server: undefined as never as TestServer,
    /** The server's own. */
    database: undefined as never as Database,

    async ask(method: string, path: string, body?: object) {
      const answer = await fetch(`${api.server.url}/api/web/${path}`, {
        method,
        headers: { 'content-type': 'application/json' },
        ...(body && { body: JSON.stringify(body) }),
      });
      return { status: answer.status, data: (await answer.json()) as Said };
    },

    /** The streamer can turn the member site off. */
    useSite(isOn: boolean) {
      api.database
        .prepare("INSERT OR REPLACE INTO app_settings (key, value) VALUES ('newmode_disabled', ?)")
        .run(isOn ? '' : '1');
    },
  };

  beforeAll(async () => {
    api.site = await startPracticeSite({ token: 'test-token' });
    api.server = await startTestServer({ env: { QVR_SITE_URL: api.site.url } });
    api.database = new BetterSqlite3(join(api.server.userData, 'data.db'));
    // The sets come from the member site, all at once.
    const sets = api.database.prepare('SELECT id FROM sets');
    await vi.waitFor(() => sets.get() ?? Promise.reject(new Error('there are no sets yet')), 10_000);
  });
  afterAll(async () => {
    api.database.close();
    await cleanUp();
    await api.site.close();
  });
  return api;
}
