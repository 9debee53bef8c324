import express, { type Express } from 'express';
import { asRecord } from '../../../rules/values.ts';
import { jsonOf } from '../../lib/ask-site.ts';
import { askWeb, HttpRefusal } from '../../lib/ask-web.ts';
import { errorText } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';
import type { OpenSets } from '../open-sets.ts';
import type { ActionMedia } from './action-media.ts';

const LARGEST = 12 * 1024 * 1024;
/** For the form around the file. */
const FORM = 64 * 1024;
const LIMIT_MS = 30_000;
const PICTURES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/svg+xml'];

/** Pictures that the streamer brings along. The member site keeps them, or this machine while it isn't asked. */
export function mountUploads(
  app: Express,
  services: Pick<Services, 'config' | 'gate' | 'log'>,
  openSets: OpenSets,
  media: ActionMedia,
): void {
  const readForm = express.raw({ type: 'multipart/form-data', limit: LARGEST + FORM });
  app.post('/api/web/overlay-image', services.gate.requireAuth, readForm, async (request, response) => {
    response.set('Cache-Control', 'no-store');
    const { file, kind } = await formIn(request.body, request.get('content-type'));
    if (!file) return response.status(400).json({ error: 'no file' });
    if (!PICTURES.includes(file.type)) {
      return response.status(415).json({ error: 'unsupported', message: 'png/jpg/gif/webp/svg のみ使えます' });
    }
    if (!openSets.isSiteMode()) {
      const bytes = new Uint8Array(await file.arrayBuffer());
      return response.json({ url: media.keepFile(kind === 'background' ? kind : 'picture', file.type, bytes) });
    }

    const { config, log } = services;
    const form = new FormData();
    form.set('image', file);
    if (kind) form.set('kind', kind);
    const headers = { accept: 'application/json', authorization: `Bearer ${config.AUTH_TOKEN}` };
    try {
      const address = config.MEMBER_SITE_URL + request.path;
      const text = await askWeb(address, { method: 'POST', headers, body: form, timeLimitMs: LIMIT_MS });
      return response.json(asRecord(jsonOf(text)));
    } catch (error) {
      log.warn('web-relay', `POST ${request.path}: ${errorText(error)}`);
      const refusal = error instanceof HttpRefusal ? error : null;
      const { error: code = 'upload failed', message } = asRecord(jsonOf(refusal?.text ?? ''));
      return response.status(refusal && refusal.status >= 400 ? refusal.status : 502).json({ error: code, message });
    }
  });
}

/** The first file of a form, and what it is for. */
async function formIn(body: unknown, type = ''): Promise<{ file?: File; kind?: string }> {
  if (!Buffer.isBuffer(body)) return {};
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } })
    .formData()
    .catch(() => null);
  const file = [...(form?.values() ?? [])].find((value) => value instanceof File);
  const kind = form?.get('kind');
  return { ...(file && { file }), ...(typeof kind === 'string' && { kind }) };
}
