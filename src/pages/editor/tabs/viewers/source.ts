import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { type Shape, shaped } from '../../../../rules/shape.ts';
import type { Answer, Failure } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';

/** One of the things that the tab reads. The former answer stays in view until the next one is there. */
export interface Source<Data> {
  /** Null before the first answer, and after a failure unless it answers the question that failed. */
  readonly shown: ReadonlySignal<Data | null>;
  /** What is shown answers what is asked now. Else it only stands there until the next answer comes. */
  readonly isCurrent: ReadonlySignal<boolean>;
  /** The site answers 404 to accounts that it isn't for. Until the first answer nobody knows. */
  readonly isOffered: ReadonlySignal<boolean>;
  readonly isReading: ReadonlySignal<boolean>;
  /** Why there is no answer to the newest question, or empty. */
  readonly failure: ReadonlySignal<string>;
  /** Of reads that overlap, the newest counts. True when this one brought the answer. */
  read(): Promise<boolean>;
}

/** `question`: what would be asked now. Null while something is missing: then nothing is asked, and nothing changes. */
export function createSource<Data>(
  question: ReadonlySignal<string | null>,
  load: (question: string) => Promise<Answer<Data>>,
): Source<Data> {
  const { value, owner, state, read } = createStore(load, () => source.read());
  const isOffered = signal(false);
  const former = signal<Data | null>(null);
  const shown = computed(() => {
    if (!isOffered.value) return null;
    return value.value ?? (state.value.is === 'reading' ? former.value : null);
  });
  const source: Source<Data> = {
    shown,
    isCurrent: computed(() => isOffered.value && value.value !== null && owner.value === question.value),
    isOffered,
    isReading: computed(() => state.value.is === 'reading'),
    failure: computed(() => (state.value.is === 'failed' ? failMsg(state.value) : '')),
    async read() {
      const asked = question.peek();
      if (asked === null) return false;
      former.value = shown.peek();
      const isAnswered = await read(asked);
      const now = state.peek();
      if (isAnswered) isOffered.value = true;
      else if (now.is === 'failed' && now.status === 404) isOffered.value = false;
      return isAnswered;
    },
  };
  return source;
}

/** For what is the same whatever the streamer has chosen. */
export const NO_QUESTION: ReadonlySignal<string> = signal('');

export function failMsg({ status }: Pick<Failure, 'status'>): string {
  return status === 401
    ? 'ログイン情報が古くなっています。ログインし直してください。'
    : '読み込めませんでした。通信を確認して、もう一度お試しください。';
}

/** As it is drawn. An answer without the lists that are named isn't one. */
export function inShape<Data>(answer: Answer, shape: Shape<Data>, ...lists: (keyof Data & string)[]): Answer<Data> {
  if (!answer.ok) return answer;
  if (lists.every((name) => Array.isArray(answer.data[name]))) return { ...answer, data: shaped(shape, answer.data) };
  return { ok: false, status: 502, data: {}, message: '' };
}
