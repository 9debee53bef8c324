import { existsSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryDatabase } from '../../../../test/database.ts';
import type { Services } from '../../services.ts';
import { hydrateSetsFromSiteOnce } from './hydrate.ts';

test('what a start brings is completed until it is whole, and sets that were in use before stay as they are', async () => {
  const { db } = temporaryDatabase();
  const addSet = (name: string, templateId: number | null) => {
    const id = db.createActionSet(null, name);
    db.setSourceTemplateId(id, templateId);
    return id;
  };
  const used = addSet('used', 7);
  const warn = vi.fn();
  const fetchAssets = vi.fn(async (_setId: number, templateId: number) => templateId !== 9);
  const start = (pull = () => {}) =>
    hydrateSetsFromSiteOnce({
      account: { _localUserReady: Promise.resolve() },
      config: { AUTH_TOKEN: 'token' },
      db,
      emitters: { emitSettings() {} },
      gameServers: { mcSetHasFiles: (id: number) => id === used },
      log: { warn },
      sitePull: { syncPullOnce: async () => pull() },
      templates: { ensureServerSpecFromTemplate: async () => {}, fetchTemplateAssetsForSet: fetchAssets },
    } as unknown as Services);

  const archives = ['0', '1'].map((digit) => join(tmpdir(), `qvr-tpl-${digit.repeat(16)}.zip`));
  onTestFinished(() => archives.forEach((archive) => void rmSync(archive, { force: true })));
  for (const archive of archives) writeFileSync(archive, '');
  utimesSync(archives[0] ?? '', 0, 0);

  let [plain, whole, failing] = [0, 0, 0];
  await start(() => {
    [plain, whole, failing] = [addSet('plain', null), addSet('whole', 8), addSet('failing', 9)];
  });
  expect(fetchAssets.mock.calls.sort()).toEqual([
    [whole, 8],
    [failing, 9],
  ]);
  expect(warn.mock.calls).toEqual([['initial-sets', 'ワールド/プラグインを取得できなかった（次回やり直す）: failing']]);
  expect(JSON.parse(db.getSetting('tpl_hydrated') ?? '').sort()).toEqual([used, plain, whole]);

  // The other one may still be growing.
  expect(archives.map((archive) => existsSync(archive))).toEqual([false, true]);

  fetchAssets.mockClear().mockResolvedValue(true);
  await start();
  await start();
  expect(fetchAssets.mock.calls).toEqual([[failing, 9]]);
});
