import type { Site } from '../../site.ts';
import { answerGuest } from '../data/guests.ts';

/** Cookies know no ports: the program's own page on this machine gets them too, and needs others. */
const COOKIE = 'practice_visitor';
const LASTS = { httpOnly: true, sameSite: 'lax' } as const;

/** Who looks at the site with a browser. Null: nobody who has been at one of its pages. */
export function visitorOf(cookies: string | undefined, token: string): 'member' | 'guest' | null {
  const all = (cookies ?? '').split('; ');
  if (all.includes(`${COOKIE}=${encodeURIComponent(token)}`)) return 'member';
  return all.includes(`${COOKIE}=guest`) ? 'guest' : null;
}

/** One press, and whoever it is has signed in as the streamer. What was made before is still there. */
export function mountSignIn({ open, token, keepWhatGuestMade }: Site): void {
  open.get('/auth/:way/web', (request, response) => {
    const { query } = request;
    if (visitorOf(request.get('cookie'), token) === 'guest') keepWhatGuestMade();
    response.cookie(COOKIE, token, LASTS).redirect(query.returnTo === '/m' ? '/m' : '/');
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
