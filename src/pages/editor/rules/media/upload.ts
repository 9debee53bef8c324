import type { WebSound } from '../../../../rules/editor/rules.ts';
import { type Answer, ask } from '../../saving/request.ts';

const LIMIT_MS = 60_000;
const VIDEO_LIMIT_MS = 600_000;

/** Each of these stores something, and gives its address. */

/** A picture that the streamer has chosen on this machine. `kind`: for an overlay's background. */
export async function uploadImage(file: File, kind?: 'background'): Promise<Answer<string>> {
  const form = new FormData();
  form.set('image', file);
  if (kind) form.set('kind', kind);
  return addressIn(await ask<Stored>('POST', '/api/web/overlay-image', { body: form, limitMs: LIMIT_MS }));
}

/** For screen effects. The line of a streamer who is live may take minutes for one. */
export async function uploadVideo(file: File): Promise<Answer<string>> {
  const form = new FormData();
  form.set('video', file);
  return addressIn(await ask<Stored>('POST', '/api/web/effect-video', { body: form, limitMs: VIDEO_LIMIT_MS }));
}

export async function uploadSound(file: File): Promise<Answer<string>> {
  const form = new FormData();
  form.set('audio', file);
  return addressIn(await ask<Stored>('POST', '/api/web/overlay-audio', { body: form, limitMs: LIMIT_MS }));
}

/** A sound from elsewhere in the web, which may be gone tomorrow. */
export async function ingestSound({ url, name }: Pick<WebSound, 'url' | 'name'>): Promise<Answer<string>> {
  const body = { url, name };
  return addressIn(await ask<Stored>('POST', '/api/web/ingest-sound', { body, limitMs: LIMIT_MS }));
}

interface Stored {
  url?: string;
  sound?: { url?: string };
  video?: { url?: string };
}

function addressIn(answer: Answer<Stored>): Answer<string> {
  if (!answer.ok) return answer;
  const { url, sound, video } = answer.data;
  const address = url || sound?.url || video?.url;
  return address ? { ...answer, data: address } : { ...answer, ok: false, data: {} };
}
