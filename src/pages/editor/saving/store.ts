import { type ReadonlySignal, signal } from '@preact/signals';
import { isReadByItself, noteRead } from './line.ts';
import type { Answer } from './request.ts';

/**
 * One thing that the server holds, as this page last read it. `null` means that it was never read, which is not the same
 * as empty: whoever draws asks `state` first.
 */
export interface Store<Value> {
  readonly value: ReadonlySignal<Value | null>;
  readonly state: ReadonlySignal<ReadState>;
  /** For which set, slot or account the value was read. */
  readonly owner: ReadonlySignal<string>;
  /** Reads anew. Of reads that overlap, the newest counts. True when this one brought the value. */
  read(owner?: string): Promise<boolean>;
  /** Shows a value that the server has just confirmed, or will. Reads that are under way no longer count. */
  set(value: Value): void;
}

export type ReadState =
  | { is: 'unread' | 'reading' | 'there' }
  /** The former value stays, when it belongs to the same owner. `message` may be empty. */
  | { is: 'failed'; status: number; message: string };

/**
 * What couldn't be read is read again by itself, when the line is back or the streamer is. `again`: does it where more is
 * done with the value than to show it.
 */
export function createStore<Value>(
  load: (owner: string) => Promise<Answer<Value>>,
  again?: () => Promise<unknown>,
): Store<Value> {
  const value = signal<Value | null>(null);
  const state = signal<ReadState>({ is: 'unread' });
  const shownOwner = signal('');
  let newest = 0;
  const readAgain = again ?? (() => read());

  async function read(owner = shownOwner.peek()): Promise<boolean> {
    const mine = ++newest;
    if (owner !== shownOwner.peek()) {
      value.value = null;
      shownOwner.value = owner;
    }
    if (!isReadByItself() || state.peek().is !== 'failed') state.value = { is: 'reading' };
    const answer = await load(owner);
    if (mine !== newest) return false;
    noteRead(readAgain, answer);
    if (answer.ok) {
      value.value = withKnown(answer.data, value.peek());
      state.value = { is: 'there' };
    } else {
      state.value = { is: 'failed', status: answer.status, message: answer.message };
    }
    return answer.ok;
  }

  return {
    value,
    state,
    owner: shownOwner,
    read,
    set(newValue) {
      newest++;
      noteRead(readAgain, { ok: true, status: 200 });
      value.value = newValue;
      state.value = { is: 'there' };
    },
  };
}

/** What was read, but with what the page knows already in place of its equals: only news is drawn anew. */
function withKnown<Value>(read: Value, known: Value | null): Value {
  if (known && JSON.stringify(read) === JSON.stringify(known)) return known;
  if (!Array.isArray(read) || !Array.isArray(known)) return read;
  const items = new Map(known.map((item) => [JSON.stringify(item), item]));
  return read.map((item) => items.get(JSON.stringify(item)) ?? item) as Value;
}
