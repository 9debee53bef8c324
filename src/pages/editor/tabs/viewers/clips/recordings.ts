import { signal } from '@preact/signals';
import { ask } from '../../../saving/request.ts';
import { RECORDINGS } from '../shapes.ts';
import { createSource, inShape, NO_QUESTION } from '../source.ts';

/** The videos of the latest broadcasts. */
export const recordings = createSource(NO_QUESTION, async () =>
  inShape(await ask('GET', '/api/web/clips/recordings'), RECORDINGS, 'recordings'),
);

/** The one that clips are being made of, by its id. */
export const clipRec = signal('');

export async function readRecordings(): Promise<boolean> {
  const isAnswered = await recordings.read();
  const list = recordings.shown.value?.recordings ?? [];
  if (!list.some(({ recording }) => recording === clipRec.value)) clipRec.value = '';
  return isAnswered;
}
