import { type ReadonlySignal, signal } from '@preact/signals';
import { asList } from '../../../rules/values.ts';
import { remember, remembered } from '../saving/browser-storage.ts';
import type { Facts, StepId, Style } from './road.ts';

/** What the streamer has said of the way to the first live. This browser keeps it. */
export type Progress = Pick<Facts, 'style' | 'marks'>;

const STYLE = 'qvr-start-style';
const MARKS = 'qvr-start-steps';
/** Earlier versions counted the steps, and the third was to paste. */
const FORMER = 'qvr-start-done';
const FORMER_PASTE = 3;

const stored = signal<Progress>({ style: null, marks: [] });
export const progress: ReadonlySignal<Progress> = stored;

export function restoreProgress(): void {
  const style = remembered(STYLE);
  const marks = remembered(MARKS);
  const hadPasted = marks === null && listIn(remembered(FORMER)).includes(FORMER_PASTE);
  stored.value = {
    style: style === 'game' || style === 'overlay' ? style : hadPasted ? 'overlay' : null,
    marks: hadPasted ? ['ovpick', 'paste'] : listIn(marks).map(String),
  };
}

export function setStyle(style: Style): void {
  change(() => ({ style }));
}

export function mark(id: StepId, isDone: boolean): void {
  change(({ marks }) => {
    const others = marks.filter((one) => one !== id);
    return { marks: isDone ? [...others, id] : others };
  });
}

/** Both are written, for either may come from an earlier version, whose record counts only while these are missing. */
function change(fieldsOf: (progress: Progress) => Partial<Progress>) {
  // Another window may have gone on since.
  if (remembered(MARKS) !== null) restoreProgress();
  const next = { ...stored.peek(), ...fieldsOf(stored.peek()) };
  stored.value = next;
  remember(STYLE, next.style);
  remember(MARKS, JSON.stringify(next.marks));
}

function listIn(text: string | null): readonly unknown[] {
  try {
    return asList(JSON.parse(text ?? '[]'));
  } catch {
    return [];
  }
}
