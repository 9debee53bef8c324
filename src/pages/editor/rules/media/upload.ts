import type { WebSound } from '../../../../rules/editor/rules.ts';
import { type Answer, ask } from '../../saving/request.ts';

const LIMIT_MS = 60_000;
const VIDEO_LIMIT_MS = 600_000;

/** Stores a picture that the streamer has chosen on this machine. `kind`: for an overlay's background. */
export function uploadImage(file: File, kind?: 'background'): Promise<Answer<{ url: string }>> {
  const form = new FormData();
  form.set('image', file);
  if (kind) form.set('kind', kind);
  return ask('POST', '/api/web/overlay-image', { body: form, limitMs: LIMIT_MS });
}

/** For screen effects. The line of a streamer who is live may take minutes for one. */
export async function uploadVideo(file: File): Promise<Answer<{ url: string }>> {
  const form = new FormData();
  form.set('video', file);
  const answer = await ask<{ video?: { url: string } }>('POST', '/api/web/effect-video', {
    body: form,
    limitMs: VIDEO_LIMIT_MS,
  });
  if (!answer.ok) return answer;
  return answer.data.video ? { ...answer, data: answer.data.video } : { ...answer, ok: false, data: {} };
}

/** Gives its address. */
export async function uploadSound(file: File): Promise<Answer<string>> {
  const form = new FormData();
  form.set('audio', file);
  const answer = await ask<StoredSound>('POST', '/api/web/overlay-audio', { body: form, limitMs: LIMIT_MS });
  return addressIn(answer);
}

/** Stores a sound from elsewhere in the web, which may be gone tomorrow. Gives its new address. */
export async function ingestSound({ url, name }: Pick<WebSound, 'url' | 'name'>): Promise<Answer<string>> {
  const body = { url, name };
  return addressIn(await ask<StoredSound>('POST', '/api/web/ingest-sound', { body, limitMs: LIMIT_MS }));
}

interface StoredSound {
  url?: string;
  sound?: { url?: string };
}

function addressIn(answer: Answer<StoredSound>): Answer<string> {
  if (!answer.ok) return answer;
  const address = answer.data.url || answer.data.sound?.url;
  return address ? { ...answer, data: address } : { ...answer, ok: false, data: {} };
}
