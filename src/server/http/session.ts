import type { RequestHandler } from 'express';
import session, { type Session, type SessionData } from 'express-session';
import type { Services } from '../services.ts';

declare module 'express-session' {
  interface SessionData {
    /** Set by the gate, together with the account. */
    loggedIn: boolean;
    streamerId: number;
  }
}

declare module 'http' {
  interface IncomingMessage {
    session: Session & Partial<SessionData>;
  }
}

const SESSION_MS = 24 * 60 * 60 * 1000;

/** One session for each browser, for its page requests and for its realtime handshakes alike. */
export function createSession({ config }: Pick<Services, 'config'>): RequestHandler {
  return session({
    // Cookies know no ports: under the usual name, any other program on localhost would overwrite ours.
    name: `plumivo-${config.HTTP_PORT}`,
    secret: config.SESSION_SECRET,
    store: new RecentSessions(),
    resave: false,
    saveUninitialized: false,
    // "lax" keeps the cookie from our pages when a page of another site frames them.
    cookie: { maxAge: SESSION_MS, httpOnly: true, sameSite: 'lax' },
  });
}

/**
 * Sessions in memory, each for a day after it was last saved. The built-in store lets one go only when its browser
 * comes back; a program that keeps no cookies gets a new session with every request, and none would ever go.
 */
export class RecentSessions extends session.Store {
  /** In the order in which they end. */
  readonly #saved = new Map<string, { data: string; end: number }>();

  get(id: string, done: (error: unknown, data?: SessionData | null) => void) {
    const found = this.#saved.get(id);
    done(null, found && found.end > Date.now() ? JSON.parse(found.data) : null);
  }

  set(id: string, data: SessionData, done?: (error?: unknown) => void) {
    const now = Date.now();
    this.#saved.delete(id);
    this.#saved.set(id, { data: JSON.stringify(data), end: now + SESSION_MS });
    for (const [oldest, { end }] of this.#saved) {
      if (end > now) break;
      this.#saved.delete(oldest);
    }
    done?.();
  }

  destroy(id: string, done?: (error?: unknown) => void) {
    this.#saved.delete(id);
    done?.();
  }

  override clear(done?: (error?: unknown) => void) {
    this.#saved.clear();
    done?.();
  }
}
