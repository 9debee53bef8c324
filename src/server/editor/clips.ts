import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Express, Request, Response } from 'express';
import { errorText } from '../../common/error-text.ts';
import { hasPlainPath } from '../lib/site-path.ts';
import type { Services } from '../services.ts';

/** Until the answer begins. A video then takes as long as somebody watches it. */
const LIMIT_MS = 60_000;

const KEPT = [
  'content-type',
  'content-length',
  'content-range',
  'accept-ranges',
  'content-disposition',
  'cache-control',
  'location',
];

/**
 * The videos of broadcasts, and the member site's page that makes clips of them. That page runs in a frame of the editor,
 * and its requests come here too. So all answers go through as they are, refusals and redirects too.
 */
export function mountClips(app: Express, services: Pick<Services, 'config' | 'gate' | 'log' | 'siteReads'>): void {
  const pass = (request: Request, response: Response) => passOn(request, response, services);
  app.get('/api/web/clip{/*rest}', services.gate.requireAuth, pass);
  app.post('/api/web/clip{/*rest}', services.gate.requireAuth, pass);
}

async function passOn(
  request: Request,
  response: Response,
  { config: { AUTH_TOKEN, MEMBER_SITE_URL }, log, siteReads }: Pick<Services, 'config' | 'log' | 'siteReads'>,
): Promise<void> {
  const { method, originalUrl, body } = request;
  if (!hasPlainPath(request)) {
    response.status(404).end();
    return;
  }
  const fetching = new AbortController();
  const limit = setTimeout(() => fetching.abort(), LIMIT_MS);
  response.once('close', () => fetching.abort());
  const { range } = request.headers;
  try {
    const ask = (signal: AbortSignal) =>
      fetch(MEMBER_SITE_URL + originalUrl, {
        method,
        headers: {
          authorization: `Bearer ${AUTH_TOKEN}`,
          // Packed, it would have another length than it says.
          'accept-encoding': 'identity',
          ...(range && { range }),
          ...(method === 'POST' && { 'content-type': 'application/json' }),
        },
        ...(method === 'POST' && { body: JSON.stringify(body ?? {}) }),
        redirect: 'manual',
        signal,
      });
    const answer =
      method === 'GET'
        ? await siteReads.read((silence) => ask(AbortSignal.any([fetching.signal, silence])))
        : await ask(fetching.signal);
    clearTimeout(limit);
    response.status(answer.status);
    if (answer.headers.get('content-type')?.startsWith('application/json')) response.set('cache-control', 'no-store');
    for (const name of KEPT) {
      const value = answer.headers.get(name);
      if (value !== null) response.set(name, value);
    }
    // What breaks off ends the connection, so that the browser keeps no half of a file.
    await pipeline(answer.body ? Readable.fromWeb(answer.body) : [], response);
  } catch (error) {
    clearTimeout(limit);
    if (response.headersSent || response.destroyed) return;
    if (method !== 'GET') log.warn('web-relay', `${method} ${request.path}: ${errorText(error)}`);
    response.status(502).json({ error: 'failed' });
  }
}
