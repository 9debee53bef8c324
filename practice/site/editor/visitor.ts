import type { Router } from 'express';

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
export function mountSignIn(open: Router, token: string): void {
  open.get('/auth/:way/web', ({ query }, response) => {
    response.cookie(COOKIE, token, LASTS).redirect(query.returnTo === '/m' ? '/m' : '/');
  });
  open.get('/logout', (_request, response) => {
    response.clearCookie(COOKIE).redirect('/');
  });
  open.get('/', (request, response, next) => {
    if (visitorOf(request.get('cookie'), token) === null) response.cookie(COOKIE, 'guest', LASTS);
    next();
  });
}
