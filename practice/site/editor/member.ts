import type { Response } from 'express';

/** Cookies know no ports: the program's own page on this machine gets them too, and needs others. */
const COOKIE = 'practice_member';

/** Whoever has signed in with a browser. */
export function isMember(cookies: string | undefined, token: string): boolean {
  return (cookies ?? '').split('; ').includes(`${COOKIE}=${encodeURIComponent(token)}`);
}

export function letIn(response: Response, token: string): void {
  response.cookie(COOKIE, token, { httpOnly: true, sameSite: 'lax' });
}
