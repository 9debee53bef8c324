import { pipeline } from 'node:stream/promises';
import type { Express, Request, Response } from 'express';
import { fetchWeb } from '../lib/ask-web.ts';
import type { Services } from '../services.ts';

/** For the whole picture: a browser opens six connections to us, and its realtime channel begins with a request too. */
const PICTURE_LIMIT_MS = 15_000;
/** Until a video begins. A player fetches the rest as it needs it. */
const VIDEO_LIMIT_MS = 30_000;
const KEPT_HEADERS = ['content-length', 'content-range', 'accept-ranges'];

/**
 * Pictures, sounds and videos that lie on the member site. Overlays and the editor load them through here, by the same
 * path, without a login there or here.
 */
export function mountSiteMedia(app: Express, { config }: Pick<Services, 'config'>): void {
  const picture = { limitMs: PICTURE_LIMIT_MS, isVideo: false };
  const video = { limitMs: VIDEO_LIMIT_MS, isVideo: true };

  app.get(['/oi/:file', '/api/images/file/:file', '/wa/:member/:file'], (request, response) => {
    // They come decoded, and with a path in one of them it would reach any address of the site.
    const isOnePiece = Object.values(request.params).every((part) => !/[/\\]|\.\./.test(String(part)));
    return isOnePiece ? passOn(request, response, picture) : response.status(404).end();
  });
  app.get('/wm/:member/:file', (request, response) => {
    const isUpload = /^\/wm\/\d+\/[0-9a-f]{64}\.(?:mp4|webm)$/.test(request.path);
    return isUpload ? passOn(request, response, video) : response.status(404).end();
  });
  app.get('/fx-lib/*path', (request, response) => {
    const isPlain = /^(?:\/[\w.-]+)+$/.test(request.path) && !request.path.includes('..');
    return isPlain ? passOn(request, response, video) : response.status(404).end();
  });

  async function passOn({ path, headers }: Request, response: Response, { limitMs, isVideo }: typeof picture) {
    const request = new AbortController();
    const timeout = setTimeout(() => request.abort(), limitMs);
    response.once('close', () => {
      clearTimeout(timeout);
      request.abort();
    });
    const { range } = headers;
    const answer = await fetchWeb(config.MEMBER_SITE_URL + path, {
      signal: request.signal,
      // A packed answer would have another length than the one that is told.
      ...(isVideo && { headers: { 'accept-encoding': 'identity', ...(range && { range }) } }),
    }).catch(() => null);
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
    if (isVideo) {
      clearTimeout(timeout);
      response.status(answer.status);
      for (const name of KEPT_HEADERS) {
        const value = answer.headers.get(name);
        if (value) response.set(name, value);
      }
    }
    // What breaks off ends the connection, so that the browser keeps no half of a picture.
    await pipeline(answer.body, response).catch(() => {});
  }
}
