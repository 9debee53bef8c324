import type { Express, Request, Response } from 'express';
import { errorText } from '../../../common/error-text.ts';
import { httpError, toldStatus } from '../../lib/http-error.ts';
import { canRunPrograms } from '../../lib/start-program.ts';
import type { Services } from '../../services.ts';
import { isGameId } from './game-installer.ts';

const UNKNOWN_GAME = '知らないゲームです';
const FIRST_UPDATE_MS = 2 * 60_000;
const UPDATE_MS = 3 * 60 * 60_000;

/** The cards of PC games. */
export function mountGames(app: Express, services: Pick<Services, 'config' | 'gameInstaller' | 'gate' | 'log'>): void {
  const { config, gate, log } = services;

  function answer(failure: string, work: (id: string) => object | Promise<object>) {
    return async ({ params: { id = '' } }: Request<{ id: string }>, response: Response) => {
      try {
        response.json({ ok: true, ...(await work(id)) });
      } catch (error) {
        const status = toldStatus(error);
        if (!status) log.warn('game', errorText(error));
        response.status(status ?? 500).json({ ok: false, error: status ? errorText(error) : failure });
      }
    };
  }

  app.get(
    '/api/games/:id/status',
    gate.requireAuth,
    answer('状態を読めませんでした', async (id) =>
      isGameId(id) ? { id, ...(await services.gameInstaller.status(id)) } : { ok: false, error: UNKNOWN_GAME },
    ),
  );
  app.post(
    '/api/games/:id/install',
    gate.requireAuth,
    answer('ゲームを入れられませんでした', (id) => {
      if (!isGameId(id)) throw httpError(400, UNKNOWN_GAME);
      if (!canRunPrograms(config)) throw httpError(400, 'Windows だけで使えます');
      return services.gameInstaller.install(id) ? {} : { already: true };
    }),
  );
  app.post(
    '/api/games/:id/launch',
    gate.requireAuth,
    answer('ゲームを起動できませんでした', async (id) => {
      if (!isGameId(id)) throw httpError(409, UNKNOWN_GAME);
      return (await services.gameInstaller.launch(id)) ? {} : { already: true };
    }),
  );
}

export function keepGamesNew({ gameInstaller }: Pick<Services, 'gameInstaller'>): void {
  setTimeout(gameInstaller.autoUpdate, FIRST_UPDATE_MS);
  setInterval(gameInstaller.autoUpdate, UPDATE_MS);
}
