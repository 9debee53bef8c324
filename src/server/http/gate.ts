import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Express, RequestHandler } from 'express';
import { wrongInTiktokId } from '../../rules/live/tiktok-id.ts';
import { normalizeTiktokId } from '../../rules/matching/trigger-match.ts';
import { guard } from '../lib/guard.ts';
import { languageScripts } from '../lib/language-scripts.ts';
import type { Services } from '../services.ts';
import { requestOrigin } from './request-origin.ts';

/** Who may use the streamer's pages and routes: the streamer, signed in on this machine. */
export interface Gate {
  /** Stands before every route that shows or changes something of the streamer's. */
  requireAuth: RequestHandler;
  /** The streamer signed out: nobody passes any more, until the shell has started the server anew. */
  close(): void;
}

/** What a link on another site may open: pages, never actions. */
const EDITOR_PAGES = ['/', '/web-editor'];

export function createGate(services: Pick<Services, 'account' | 'config'>): Gate {
  let closed = false;
  return {
    requireAuth(request, response, next) {
      const { config, account } = services;
      const origin = requestOrigin(request.headers, config.HTTP_PORT);
      const opensEditor = request.method === 'GET' && EDITOR_PAGES.includes(request.baseUrl + request.path);
      if (origin === 'foreign' || (origin === 'link' && !opensEditor)) {
        response.sendStatus(403);
        return;
      }
      if (closed || !config.AUTH_TOKEN) {
        // The editor tells by it that not the member site has refused, whose answers it gets from here as well.
        response.status(401).set('Signed-Out', '1').type('html').send(authErrorHtml(config));
        return;
      }
      const { session } = request;
      if (!session.loggedIn || session.streamerId === undefined) {
        session.loggedIn = true;
        const id = account.findAccount();
        if (id !== null) session.streamerId = id;
      }
      next();
    },
    close() {
      closed = true;
    },
  };
}

/** The login-required page, with what it needs to show itself in the streamer's language. */
export function authErrorHtml(config: Pick<Services['config'], 'CHOSEN_LANG' | 'PROGRAM_DIR'>): string {
  const page = readFileSync(join(config.PROGRAM_DIR, 'views', 'auth-error.html'), 'utf8');
  return page.replace('</body>', () => `${languageScripts(config)}</body>`);
}

export function mountGate(
  app: Express,
  services: Pick<Services, 'config' | 'db' | 'gate' | 'log' | 'player' | 'shell'>,
): void {
  app.get('/logout', (request, response) => {
    // A page of ours loads the pictures of rules, and one of them could have this address. A link that opens in the
    // streamer's own browser could lead here as well, and looks as if the address had been typed.
    const { 'sec-fetch-dest': opensAs = 'document', 'sec-fetch-site': from = 'same-origin' } = request.headers;
    const isPressed = opensAs === 'document' && from === 'same-origin';
    if (requestOrigin(request.headers, services.config.HTTP_PORT) !== 'own' || !isPressed) {
      response.sendStatus(403);
      return;
    }
    services.gate.close();
    // The device token goes for the whole machine, so every browser's session ends with it.
    request.sessionStore.clear?.();
    try {
      // Whoever signs in next must not see these viewers' names and pictures.
      services.db.deleteViewerStats();
    } catch {
      // Whatever fails here, the streamer is signed out.
    }
    // The shell ends this process at once: not before the browser has its answer, or has gone away.
    response.once('close', () => services.shell.send({ type: 'logout' }));
    response.redirect('/');
  });

  app.post('/api/streamer/profile', services.gate.requireAuth, (request, response) => {
    const { streamerId } = request.session;
    if (streamerId === undefined) {
      response.status(503).json({ success: false, error: 'アカウントが見つかりません' });
      return;
    }
    const { tiktokId: typed, minecraftUsername } = request.body ?? {};
    const tiktokId = normalizeTiktokId(typed);
    const error = wrongInTiktokId(tiktokId);
    if (error) {
      response.status(400).json({ success: false, error });
      return;
    }
    services.db.updateStreamerProfile(streamerId, tiktokId, minecraftUsername);
    response.json({ success: true });
    // The next gift needs the new player, not the next regular look at who is online.
    guard(services.log, 'mc', () => {
      services.player.syncPlayerResolverTarget();
      services.player.resolveNow();
    });
  });
}
