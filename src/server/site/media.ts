import type { Express, Request, Response } from 'express';
import { passFile } from '../lib/pass-file.ts';
import type { Services } from '../services.ts';

/** For the whole picture: a browser opens only six connections to one host. */
const PICTURE_LIMIT_MS = 15_000;
/** Until a video begins. A player fetches the rest as it needs it. */
const VIDEO_LIMIT_MS = 30_000;
const TOLD = { 'Cache-Control': 'public, max-age=86400' };

/**
 * Pictures, sounds and videos that lie on the member site. Overlays and the editor load them through here, by the same
 * path, without a login there or here.
 */
export function mountSiteMedia(app: Express, services: Pick<Services, 'config' | 'siteReads'>): void {
  const { config } = services;
  app.get(['/oi/:file', '/api/images/file/:file', '/wa/:member/:file'], (request, response) => {
    // They come decoded, and with a path in one of them it would reach any address of the site.
    const isOnePiece = Object.values(request.params).every((part) => !/[/\\]|\.\./.test(String(part)));
    if (!isOnePiece) return response.status(404).end();
    // Under our other name, pictures that don't come hold none of the connections that the streamer's presses need.
    if (request.get('sec-fetch-dest') === 'image' && request.hostname === 'localhost') {
      return response.redirect(`http://127.0.0.1:${config.HTTP_PORT}${request.path}`);
    }
    return passFile(services, response, config.MEMBER_SITE_URL + request.path, {
      timeLimitMs: PICTURE_LIMIT_MS,
      told: TOLD,
    });
  });
  app.get('/wm/:member/:file', (request, response) => {
    const isUpload = /^\/wm\/\d+\/[0-9a-f]{64}\.(?:mp4|webm)$/.test(request.path);
    return isUpload ? passVideo(request, response) : response.status(404).end();
  });
  app.get('/fx-lib/*path', (request, response) => {
    const isPlain = /^(?:\/[\w.-]+)+$/.test(request.path) && !request.path.includes('..');
    return isPlain ? passVideo(request, response) : response.status(404).end();
  });

  function passVideo({ path, headers: { range } }: Request, response: Response) {
    return passFile(services, response, config.MEMBER_SITE_URL + path, {
      // A packed answer would have another length than the one that is told.
      headers: { 'accept-encoding': 'identity', ...(range && { range }) },
      timeLimitMs: VIDEO_LIMIT_MS,
      isLong: true,
      kept: ['content-length', 'content-range', 'accept-ranges'],
      told: TOLD,
    });
  }
}
