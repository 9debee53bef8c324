/**
 * What is saved after a pause registers here. Before the page turns to another set, slot or view, the gate sends all of
 * it, so that no value can land in the place that comes next.
 */
type Flush = () => Promise<unknown>;

const waiting = new Set<Flush>();

/** Gives the way to leave again. */
export function registerSave(flush: Flush): () => void {
  waiting.add(flush);
  return () => waiting.delete(flush);
}

/** Ends when every save has ended. One that fails tells the streamer itself, and holds nothing up. */
export async function flushSaves(): Promise<void> {
  await Promise.allSettled([...waiting].map(async (flush) => flush()));
}
