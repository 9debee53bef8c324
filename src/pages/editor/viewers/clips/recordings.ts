import { signal } from '@preact/signals';
import type { RecordingList } from '../../../../rules/viewer-records.ts';
import { ask } from '../../saving/request.ts';
import { createSource, NO_QUESTION, withLists } from '../source.ts';

/** The videos of the latest broadcasts. */
export const recordings = createSource(NO_QUESTION, async () =>
  withLists(await ask<RecordingList>('GET', '/api/web/clips/recordings'), 'recordings'),
);

/** The one that clips are being made of, by its id. */
export const clipRec = signal('');

export async function readRecordings(): Promise<boolean> {
  const isAnswered = await recordings.read();
  const list = recordings.shown.value?.recordings ?? [];
  if (!list.some(({ recording }) => recording === clipRec.value)) clipRec.value = '';
  return isAnswered;
}
