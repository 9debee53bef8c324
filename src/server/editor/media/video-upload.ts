import type { Express } from 'express';
import { HttpRefusal } from '../../../common/ask-web.ts';
import { errorText } from '../../../common/error-text.ts';
import { isRecord } from '../../../rules/values.ts';
import { jsonOf } from '../../lib/ask-site.ts';
import { passUpload } from '../../lib/pass-upload.ts';
import type { Services } from '../../services.ts';

const PATH = '/api/web/effect-video';
const LARGEST = 50 * 1024 * 1024;
/** For the form around the file. */
const FORM = 64 * 1024;
const LIMIT_MS = 600_000;

/**
 * Videos for screen effects, which only the member site plays. They go on as they come in: a live has no time for a file
 * that is held in memory and taken apart.
 */
export function mountVideoUpload(app: Express, { config, gate, log }: Pick<Services, 'config' | 'gate' | 'log'>): void {
  app.post(PATH, gate.requireAuth, async (request, response) => {
    const answer = (status: number, fields: object) =>
      response.set('Cache-Control', 'no-store').status(status).json(fields);
    const { 'content-type': type = '', 'content-length': size = '' } = request.headers;
    if (!type.startsWith('multipart/form-data') || !size) return answer(400, { error: 'no file' });
    if (Number(size) > LARGEST + FORM) {
      return answer(413, { error: 'video too large (max 50MB)', message: '動画は1本50MBまでです' });
    }
    try {
      const text = await passUpload(request, config.MEMBER_SITE_URL + PATH, {
        headers: { accept: 'application/json', authorization: `Bearer ${config.AUTH_TOKEN}`, 'content-type': type },
        timeLimitMs: LIMIT_MS,
      });
      const said = jsonOf(text);
      return isRecord(said) ? answer(200, said) : answer(502, { error: 'failed' });
    } catch (error) {
      log.warn('web-relay', `POST ${PATH}: ${errorText(error)}`);
      if (!(error instanceof HttpRefusal)) {
        const message = 'サイトへ届きませんでした（通信を確認してもう一度お試しください）';
        return answer(502, { error: 'failed', message });
      }
      if (error.status === 413) {
        const message = '動画が大きすぎます（1本50MBまで・少し小さくしてください）';
        return answer(413, { error: 'too large', message });
      }
      const said = jsonOf(error.text);
      return answer(error.status < 400 ? 502 : error.status, isRecord(said) ? said : { error: 'failed' });
    }
  });
}
