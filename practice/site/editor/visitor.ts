import type { Request, Response } from 'express';
import type { Site } from '../../site.ts';
import { answerGuest } from '../data/asking.ts';

/** Cookies know no ports: the program's own page on this machine gets them too, and needs others. */
const COOKIE = 'practice_visitor';
const NONCE = 'practice-nonce';
const LASTS = { httpOnly: true, sameSite: 'lax' } as const;

/** Who looks at the site with a browser. Null: nobody who has been at one of its pages. */
export function visitorOf(cookies: string | undefined, token: string): 'member' | 'guest' | null {
  const all = (cookies ?? '').split('; ');
  if (all.includes(`${COOKIE}=${encodeURIComponent(token)}`)) return 'member';
  return all.includes(`${COOKIE}=guest`) ? 'guest' : null;
}

/** One press, and whoever it is has signed in as the streamer. What was made before is still there. */
export function mountSignIn({ open, token, keepWhatGuestMade }: Site): void {
  const signIn = (request: Request, response: Response) => {
    if (visitorOf(request.get('cookie'), token) === 'guest') keepWhatGuestMade();
    return response.cookie(COOKIE, token, LASTS);
  };
  open.get(['/auth/:way/web', '/auth/apple', '/auth/discord'], (request, response) => {
    signIn(request, response).redirect(request.query.returnTo === '/m' ? '/m' : '/');
  });
  // In the phone's app Apple's own window asks, and the page hands over what it said.
  open.get('/auth/mobile/apple/nonce', (_request, response) => {
    response.json({ nonce: NONCE });
  });
  open.post('/auth/mobile/apple', (request, response) => {
    if (request.body.identityToken === `apple for ${NONCE}`) signIn(request, response).json({ ok: true, to: '/' });
    else response.json({ ok: false });
  });
  open.get('/logout', (_request, response) => {
    response.clearCookie(COOKIE).redirect('/');
  });
  open.get(['/', '/m'], (request, response, next) => {
    if (visitorOf(request.get('cookie'), token) !== null) return next();
    response.cookie(COOKIE, 'guest', LASTS);
    answerGuest(next);
  });
}
