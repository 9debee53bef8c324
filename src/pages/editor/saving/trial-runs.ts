import { type ReadonlySignal, signal } from '@preact/signals';

/** Time to notice a wrong press, and to turn to the game, where the effect is to be seen. */
const RUN_AFTER_MS = 2000;

interface TrialRuns<Id> {
  /** How many runs of a rule are still to come. */
  waiting: ReadonlySignal<ReadonlyMap<Id, number>>;
  /** Each press is a run of its own, and can't be taken back. */
  runSoon(id: Id, run: () => unknown): void;
}

/** Rules that the streamer tries out. */
export function createTrialRuns<Id>(): TrialRuns<Id> {
  const waiting = signal<ReadonlyMap<Id, number>>(new Map());
  const count = (id: Id, more: number) => {
    const runs = (waiting.peek().get(id) ?? 0) + more;
    const others = [...waiting.peek()].filter(([other]) => other !== id);
    waiting.value = new Map(runs > 0 ? [...others, [id, runs]] : others);
  };
  return {
    waiting,
    runSoon(id, run) {
      count(id, 1);
      setTimeout(() => {
        count(id, -1);
        void run();
      }, RUN_AFTER_MS);
    },
  };
}
