import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { Answer, Failure } from '../saving/request.ts';
import { createStore } from '../saving/store.ts';

/** One of the things that the tab reads. The former answer stays in view until the next one is there. */
export interface Source<Data> {
  /** Null before the first answer, and after a failure unless it answers the same question. */
  readonly shown: ReadonlySignal<Shown<Data> | null>;
  /** The site answers 404 to accounts that it isn't for. Until the first answer nobody knows. */
  readonly isOffered: ReadonlySignal<boolean>;
  readonly isReading: ReadonlySignal<boolean>;
  /** Why there is no answer to the newest question, or empty. */
  readonly failure: ReadonlySignal<string>;
  /** Of reads that overlap, the newest counts. True when this one brought the answer. */
  read(question?: string): Promise<boolean>;
}

interface Shown<Data> {
  data: Data;
  question: string;
}

export function createSource<Data>(load: (question: string) => Promise<Answer<Data>>): Source<Data> {
  const { value, owner, state, read } = createStore(load);
  const former = signal<Shown<Data> | null>(null);
  const isOffered = signal(false);
  const shown = computed(() => {
    if (!isOffered.value) return null;
    if (value.value !== null) return { data: value.value, question: owner.value };
    return state.value.is === 'reading' ? former.value : null;
  });
  return {
    shown,
    isOffered,
    isReading: computed(() => state.value.is === 'reading'),
    failure: computed(() => (state.value.is === 'failed' ? failMsg(state.value) : '')),
    async read(question = '') {
      former.value = shown.peek();
      const isAnswered = await read(question);
      const now = state.peek();
      if (isAnswered) isOffered.value = true;
      else if (now.is === 'failed' && now.status === 404) isOffered.value = false;
      return isAnswered;
    },
  };
}

export function failMsg({ status }: Pick<Failure, 'status'>): string {
  return status === 401
    ? 'ログイン情報が古くなっています。ログインし直してください。'
    : '読み込めませんでした。通信を確認して、もう一度お試しください。';
}

/** An answer without its lists isn't one. */
export function withLists<Data>(answer: Answer<Data>, ...names: (keyof Data)[]): Answer<Data> {
  if (!answer.ok || names.every((name) => Array.isArray(answer.data[name]))) return answer;
  return { ok: false, status: 502, data: {}, message: '' };
}
