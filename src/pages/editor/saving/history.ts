import { computed, type ReadonlySignal, signal } from '@preact/signals';

/** What the streamer changed in one go, and can take back. It holds only the fields that changed: others may have news. */
interface Step<T> {
  before: Partial<T>;
  after: Partial<T>;
}

export interface History<T> {
  readonly canUndo: ReadonlySignal<boolean>;
  readonly canRedo: ReadonlySignal<boolean>;
  /** How many steps have ended so far, for whoever keeps the order of several records. */
  readonly stepsMade: ReadonlySignal<number>;
  /** Changes are one step until it ends. */
  note(before: T, fields: Partial<T>): void;
  endStep(): void;
  forget(): void;
  /** Gives the fields to write. Null when there is no step. */
  undo(): Partial<T> | null;
  redo(): Partial<T> | null;
}

export function createHistory<T extends object>({ mostSteps = 200 } = {}): History<T> {
  const past = signal<readonly Step<T>[]>([]);
  const future = signal<readonly Step<T>[]>([]);
  const open = signal<Step<T> | null>(null);
  const stepsMade = signal(0);

  const history: History<T> = {
    canUndo: computed(() => open.value !== null || past.value.length > 0),
    canRedo: computed(() => open.value === null && future.value.length > 0),
    stepsMade,
    note(shown, fields) {
      const { before, after } = open.peek() ?? { before: {}, after: {} };
      const earlier = pick(shown, Object.keys(fields) as (keyof T)[]);
      open.value = { before: { ...earlier, ...before }, after: { ...after, ...fields } };
    },
    endStep() {
      const { before, after } = open.peek() ?? { before: {}, after: {} };
      open.value = null;
      // What was written, and said the same before, may have news by the time of the undo.
      const names = changedNames(before, after);
      if (names.length === 0) return;
      const step = { before: pick(before, names), after: pick(after, names) };
      past.value = [...past.peek(), step].slice(-mostSteps);
      future.value = [];
      stepsMade.value += 1;
    },
    forget() {
      open.value = null;
      past.value = [];
      future.value = [];
    },
    undo() {
      history.endStep();
      const step = past.peek().at(-1);
      if (!step) return null;
      past.value = past.peek().slice(0, -1);
      future.value = [...future.peek(), step];
      return step.before;
    },
    redo() {
      history.endStep();
      const step = future.peek().at(-1);
      if (!step) return null;
      future.value = future.peek().slice(0, -1);
      past.value = [...past.peek(), step];
      return step.after;
    },
  };
  return history;
}

/** Whether `fields` hold what `record` holds already. */
export function isSame<T extends object>(record: Partial<T>, fields: Partial<T>): boolean {
  return changedNames(record, fields).length === 0;
}

function changedNames<T extends object>(record: Partial<T>, fields: Partial<T>): (keyof T)[] {
  const names = Object.keys(fields) as (keyof T)[];
  return names.filter((name) => JSON.stringify(record[name]) !== JSON.stringify(fields[name]));
}

function pick<T extends object>(fields: Partial<T>, names: readonly (keyof T)[]): Partial<T> {
  return Object.fromEntries(names.map((name) => [name, fields[name]])) as Partial<T>;
}
