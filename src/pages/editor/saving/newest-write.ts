/**
 * Writes of one thing, one after another, so that none overtakes another: what is wished while one is under way waits for
 * it, and of those that wait only the newest is sent.
 */
export function createNewestWrite<Wish, Result, Id = number>(
  send: (id: Id, wish: Wish) => Promise<Result>,
): (id: Id, wish: Wish) => Promise<Result | null> {
  const wishes = new Map<Id, Wish>();
  /** Gives the last result to whoever wished first. Null: that other call takes this wish along. */
  return async (id, newWish) => {
    const isSending = wishes.has(id);
    wishes.set(id, newWish);
    if (isSending) return null;
    try {
      for (;;) {
        const wish = wishes.get(id) as Wish;
        const result = await send(id, wish);
        if (wishes.get(id) === wish) return result;
      }
    } finally {
      wishes.delete(id);
    }
  };
}
