import { type ReadonlySignal, signal } from '@preact/signals';
import type { SavedRecord } from '../../../saving/saved-record.ts';

interface Change {
  /** Of the overlay that it was. */
  id: string;
  record: Pick<SavedRecord<object>, 'undo' | 'redo'>;
}

const last = signal<Change | null>(null);
/** What the streamer has changed last, for the way back. */
export const lastChange: ReadonlySignal<Change | null> = last;

export function noteChange(id: string, record: Change['record']): void {
  last.value = { id, record };
}
