import { effect } from '@preact/signals';
import { registerUndo, startUndoKeys } from '../../editor/frame/undo-keys.ts';
import { isSame } from '../../editor/saving/history.ts';
import type { SavedRecord } from '../../editor/saving/saved-record.ts';

/**
 * Ctrl+Z takes back what was changed last in any of the page's looks, whichever tab shows. Each look, ranking and screen
 * is a saved record with steps of its own; here stands in which order they were made.
 *
 * A record joins once, when it is made, and leaves when the server no longer has what it stands for:
 *
 *   const leave = joinUndo(record, 'ランキングの設定');
 *
 * Nothing more is to be done: its steps come here by themselves. `change(fields, { isStep: false })` makes none.
 */

type Undoable = Pick<SavedRecord<object>, 'value' | 'stepsMade' | 'flush' | 'undo' | 'redo'>;

interface Step {
  record: Undoable;
  /** What was changed, to the streamer. */
  name: string;
  isDone: boolean;
}

const MOST_STEPS = 200;

const joined = new Set<Undoable>();
/** Those that are done, and after them those that were taken back. */
let steps: Step[] = [];
let lastName = '';

export function joinUndo(record: Undoable, name: string): () => void {
  joined.add(record);
  let known = record.stepsMade.peek();
  const stop = effect(() => {
    if (record.stepsMade.value === known) return;
    known = record.stepsMade.value;
    steps = [...steps.filter(({ isDone }) => isDone), { record, name, isDone: true }].slice(-MOST_STEPS);
  });
  return () => {
    stop();
    joined.delete(record);
    steps = steps.filter((step) => step.record !== record);
  };
}

export function followUndo(): void {
  const inOrder = {
    undo: () => take('undo'),
    redo: () => take('redo'),
    tell: (done: string) => `${done}（${lastName}）`,
  };
  registerUndo(() => inOrder);
  startUndoKeys();
}

function take(which: 'undo' | 'redo'): Promise<boolean> | null {
  // What is being changed right now becomes a step by it.
  for (const record of joined) void record.flush();
  const isUndo = which === 'undo';
  const step = isUndo ? steps.filter(({ isDone }) => isDone).at(-1) : steps.find(({ isDone }) => !isDone);
  if (!step) return null;
  step.isDone = !isUndo;
  const { record, name } = step;
  const before = record.value.peek();
  const saving = record[which]();
  // The server hadn't taken the change, so there is nothing to see of it.
  if (!saving || isSame(before ?? {}, record.value.peek() ?? {})) return take(which);
  lastName = name;
  return saving.then((isSaved) => {
    if (!isSaved) step.isDone = isUndo;
    return isSaved;
  });
}
