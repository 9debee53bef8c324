import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import express, { type ErrorRequestHandler, type Express, type RequestHandler, type Response } from 'express';
import { errorText, fullDiskText } from '../../common/error-text.ts';
import { toldStatus } from '../lib/http-error.ts';
import type { Services } from '../services.ts';
import { namesThisServer } from './request-origin.ts';

/** Folders of user files, by the address under which the server gives them out. They exist from the start. */
const USER_FOLDERS = {
  '/overlay-bg': 'backgrounds',
  '/action-images': 'action-images',
  '/action-files': 'action-files',
};

/** A share code of some 500 rules must fit into one body. */
const BODY_LIMIT = '2mb';

/**
 * The HTTP application with what stands before every route: host, session, bodies, files. The files need no login: the
 * streaming software's browser sources load them too.
 */
export function createApplication({ config }: Pick<Services, 'config'>, session: RequestHandler): Express {
  const app = express();
  app.disable('x-powered-by');
  app.use((request, response, next) => {
    if (namesThisServer(request.headers, config.HTTP_PORT)) next();
    else response.sendStatus(403);
  });
  app.use(session);
  app.use(express.urlencoded({ extended: false }));
  app.use(express.json({ limit: BODY_LIMIT }));
  app.use(
    // Always asked again, so that a new version of the program never shows an old page.
    express.static(join(config.PROGRAM_DIR, 'public'), { setHeaders: (res) => res.set('Cache-Control', 'no-cache') }),
  );
  app.use('/bundled-images', express.static(config.IMAGES_SRC));
  for (const [address, name] of Object.entries(USER_FOLDERS)) {
    const folder = join(config.USER_DATA, name);
    try {
      mkdirSync(folder, { recursive: true });
    } catch {
      // What needs the folder fails in its own place.
    }
    // A drawing may come from somebody else's share code. Opened as a page, it could otherwise act as the streamer.
    const setHeaders = (res: Response) => res.set('Content-Security-Policy', 'sandbox');
    app.use(address, express.static(folder, { setHeaders }));
  }
  app.get('/Plumivo.png', (_req, res) => res.sendFile(join(config.PROGRAM_DIR, 'views', 'Plumivo.png')));
  return app;
}

/** Stands behind every route: what a handler throws becomes a JSON answer, never a page with our source in it. */
export function answerFailures({ config, log }: Pick<Services, 'config' | 'log'>): ErrorRequestHandler {
  return (error, req, res, next) => {
    const told = toldStatus(error);
    if (!told) log.error('app', `${req.method} ${req.path}: ${error.stack ?? errorText(error)}`);
    // Express ends the connection, so that a cut-off answer is never taken for a whole one.
    if (res.headersSent) return next(error);
    const message = /^SQLITE_CORRUPT/.test(error.code) ? damageText(config.USER_DATA) : fullDiskText(error);
    const answer = { error: told ? errorText(error) : 'internal error', ...(message && { message }) };
    res.status(told ?? error.status ?? 500).json(answer);
  };
}

function damageText(userData: string): string {
  return `${join(userData, 'data.db')} が壊れています。アプリを閉じ、このファイルを別のフォルダへ移してから、もう一度起動してください。`;
}
