/** Lets work on the same thing begin only when the work that came before it is over. */
export interface InOrder {
  <Result>(thing: string, work: () => Result | Promise<Result>): Promise<Result>;
  /** Completes when nothing is left to do. Never fails. */
  done(): Promise<void>;
}

export function createInOrder(): InOrder {
  const last = new Map<string, Promise<unknown>>();
  const inOrder = <Result>(thing: string, work: () => Result | Promise<Result>): Promise<Result> => {
    const result = (last.get(thing) ?? Promise.resolve()).then(work);
    const over = result
      .catch(() => {})
      .then(() => {
        if (last.get(thing) === over) last.delete(thing);
      });
    last.set(thing, over);
    return result;
  };
  return Object.assign(inOrder, {
    async done() {
      while (last.size > 0) await Promise.all(last.values());
    },
  });
}
