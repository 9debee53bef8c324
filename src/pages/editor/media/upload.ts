import { type Answer, ask } from '../saving/request.ts';

const LIMIT_MS = 60_000;

/** Stores a picture that the streamer has chosen on this machine. `kind`: for an overlay's background. */
export function uploadImage(file: File, kind?: 'background'): Promise<Answer<{ url: string }>> {
  const form = new FormData();
  form.set('image', file);
  if (kind) form.set('kind', kind);
  return ask('POST', '/api/web/overlay-image', { body: form, limitMs: LIMIT_MS });
}
