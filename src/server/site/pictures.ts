import { pipeline } from 'node:stream/promises';
import type { Express } from 'express';
import { fetchWeb } from '../lib/ask-web.ts';
import type { Services } from '../services.ts';

/** For the whole picture: a browser opens six connections to us, and its realtime channel begins with a request too. */
const PICTURE_LIMIT_MS = 15_000;

/** Pictures that lie on the member site. Overlays load them through here, without a login there or here. */
export function mountSitePictures(app: Express, { config }: Pick<Services, 'config'>): void {
  app.get('/oi/:file', async ({ params: { file } }, response) => {
    // It comes decoded, and with a path in it would reach any address of the site.
    if (/[/\\]|\.\./.test(file)) {
      response.status(404).end();
      return;
    }
    const request = new AbortController();
    const timeout = setTimeout(() => request.abort(), PICTURE_LIMIT_MS);
    response.once('close', () => {
      clearTimeout(timeout);
      request.abort();
    });
    const address = `${config.MEMBER_SITE_URL}/oi/${encodeURIComponent(file)}`;
    const answer = await fetchWeb(address, { signal: request.signal }).catch(() => null);
    if (!answer?.ok || !answer.body) {
      request.abort();
      response.status(!answer || answer.ok ? 502 : answer.status).end();
      return;
    }
    response.set({
      'Content-Type': answer.headers.get('content-type') ?? 'application/octet-stream',
      'Cache-Control': 'public, max-age=86400',
      // Opened as a page, a drawing of another member's could otherwise act as the streamer.
      'Content-Security-Policy': 'sandbox',
    });
    // What breaks off ends the connection, so that the browser keeps no half of a picture.
    await pipeline(answer.body, response).catch(() => {});
  });
}
