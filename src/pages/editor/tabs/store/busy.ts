import { type ReadonlySignal, signal } from '@preact/signals';

/** Works about which a request is under way. */
interface BusyWorks {
  readonly ids: ReadonlySignal<ReadonlySet<number>>;
  /** Marks the work until the request has ended. */
  during(id: number, request: () => Promise<unknown>): Promise<void>;
}

export function createBusyWorks(): BusyWorks {
  const ids = signal<ReadonlySet<number>>(new Set());
  return {
    ids,
    async during(id, request) {
      ids.value = new Set(ids.peek()).add(id);
      try {
        await request();
      } finally {
        ids.value = new Set([...ids.peek()].filter((one) => one !== id));
      }
    },
  };
}
