import { useRef } from 'preact/hooks';

/** What a press does, so that a second one does nothing while the first still runs. */
export function usePress<Args extends unknown[]>(action: (...args: Args) => unknown): (...args: Args) => Promise<void> {
  const isRunning = useRef(false);
  return async (...args) => {
    if (isRunning.current) return;
    isRunning.current = true;
    try {
      await action(...args);
    } finally {
      isRunning.current = false;
    }
  };
}
