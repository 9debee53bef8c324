interface Wish {
  id: string;
  answer: Promise<boolean>;
}

type Open = (id: string, name: string) => Promise<boolean>;

/**
 * The order of openings that overlap. The server has one open set, so an opening that has begun ends before the next one
 * begins; of the wishes that wait for it, only the newest is carried out. Each answers whether its set was opened.
 */
export function newestWish(open: Open): Open {
  let newest: Wish | null = null;
  return (id, name) => {
    if (newest?.id === id) return newest.answer;
    const former = newest?.answer;
    const wish: Wish = { id, answer: carryOut() };
    newest = wish;
    return wish.answer;

    async function carryOut(): Promise<boolean> {
      await former;
      try {
        return newest === wish && (await open(id, name));
      } catch (error) {
        console.error('openSet:', error);
        return false;
      } finally {
        if (newest === wish) newest = null;
      }
    }
  };
}
