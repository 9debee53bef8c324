import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Express, Request, Response } from 'express';
import { errorText } from '../../../common/error-text.ts';
import { httpError, toldStatus } from '../../lib/http-error.ts';
import type { Services } from '../../services.ts';
import type { Manifest } from './manifest.ts';
import { createPickFolder } from './pick-folder.ts';

const NOT_SHIPPED = 'この Mod はありません';
const OPEN_LIMIT_MS = 5_000;
const LAUNCHED = {
  started: { message: 'ゲームを起動しました（つながるまで少し待ってください）' },
  starting: { already: true, message: '起動中です（立ち上がるまで少し待ってください）' },
  running: { already: true, message: 'もう動いています' },
};

type Neighbours = Pick<Services, 'config' | 'gate' | 'log' | 'modInstaller' | 'shell'>;

/** The cards of games that play with a mod. */
export function mountMods(app: Express, services: Neighbours): void {
  const { gate, log } = services;
  const pickFolder = createPickFolder(services);

  /** `unknown`: the status of the answer for a mod that doesn't ship with the program. */
  function answer(failure: string, unknown: number, work: (mod: Manifest) => Promise<object>) {
    return async ({ params: { id = '' } }: Request<{ id: string }>, response: Response) => {
      const mod = services.modInstaller.manifest(id);
      if (!mod) {
        response.status(unknown).json({ ok: false, error: NOT_SHIPPED });
        return;
      }
      try {
        response.json({ ok: true, ...(await work(mod)) });
      } catch (error) {
        const status = toldStatus(error);
        if (!status) log.warn('mod', errorText(error));
        response.status(status ?? 500).json({ ok: false, error: status ? errorText(error) : failure });
      }
    };
  }

  app.get(
    '/api/mods/:id/status',
    gate.requireAuth,
    answer('状態を読めませんでした', 200, (mod) => services.modInstaller.status(mod)),
  );
  app.post(
    '/api/mods/:id/install',
    gate.requireAuth,
    answer('Mod を入れられませんでした', 400, async (mod) => {
      const { dir, withFramework } = await services.modInstaller.install(mod);
      const first = withFramework ? 'REFramework（Mod の土台）も入れました。' : '';
      return { dir, version: mod.version, message: `${first}ゲームを起動し直すと効きます` };
    }),
  );
  app.post(
    '/api/mods/:id/uninstall',
    gate.requireAuth,
    answer('Mod を削除できませんでした', 400, async (mod) => {
      const frameworkStays = await services.modInstaller.uninstall(mod);
      const rest = frameworkStays ? '（REFramework 本体は残します）' : '';
      return { message: `ゲームを起動し直すと元に戻ります${rest}` };
    }),
  );
  app.post(
    '/api/mods/:id/launch',
    gate.requireAuth,
    answer('ゲームを起動できませんでした', 409, async (mod) => LAUNCHED[await services.modInstaller.launch(mod)]),
  );
  app.post(
    '/api/mods/:id/pick-dir',
    gate.requireAuth,
    answer('ゲームの場所を保存できませんでした', 404, async (mod) => {
      const known = (await services.modInstaller.gameDir(mod)) ?? '';
      const dir = await pickFolder(`ゲームのフォルダ（${mod.exe} のある所）を選ぶ`, known);
      if (!dir) return { canceled: true };
      if (!(await services.modInstaller.setGameDir(mod, dir)))
        throw httpError(400, `このフォルダに ${mod.exe} がありません`);
      return { dir };
    }),
  );
  app.post(
    '/api/mods/:id/open-dir',
    gate.requireAuth,
    answer('フォルダを開けませんでした', 400, async (mod) => {
      const dir = await services.modInstaller.gameDir(mod);
      if (!dir) throw httpError(400, `ゲーム（${mod.exe}）が見つかりません`);
      await openFolder(dir);
      return {};
    }),
  );
}

async function openFolder(dir: string) {
  const program = process.platform === 'win32' ? 'explorer.exe' : 'xdg-open';
  await promisify(execFile)(program, [dir], { timeout: OPEN_LIMIT_MS }).catch((error) => {
    // The explorer's own number says nothing.
    if (process.platform !== 'win32' || typeof error.code !== 'number') throw error;
  });
}
