/** What a source tells of an account. Each may know only half of it. */
export interface RoomAnswer {
  roomId: string | undefined;
  isLive: boolean | undefined;
}

/** So long a source may be silent before the next is asked too. */
const PATIENCE_MS = 2500;

/**
 * Asks the sources, the best first, until one gives what is looked for. None is asked twice, for whoever was silent
 * about one thing is silent about the next, and its whole time limit would pass again. Fails with an `AggregateError`.
 */
export function createRoomSearch(sources: readonly (() => Promise<RoomAnswer>)[]) {
  const asked: Promise<RoomAnswer>[] = [];

  return async <Key extends keyof RoomAnswer>(key: Key): Promise<NonNullable<RoomAnswer[Key]>> => {
    const answers: Promise<NonNullable<RoomAnswer[Key]>>[] = [];
    for (const [i, ask] of sources.entries()) {
      asked[i] ??= ask();
      answers.push(asked[i].then((answer) => answer[key] ?? Promise.reject(new Error(`no ${key}`))));
      const found = await soon(Promise.any(answers));
      if (found !== undefined) return found;
    }
    return Promise.any(answers);
  };
}

/** Undefined when it fails or takes too long. */
async function soon<T>(answer: Promise<T>): Promise<T | undefined> {
  const patience = Promise.withResolvers<undefined>();
  const timer = setTimeout(patience.resolve, PATIENCE_MS, undefined);
  const found = await Promise.race([answer.catch(() => undefined), patience.promise]);
  clearTimeout(timer);
  return found;
}
