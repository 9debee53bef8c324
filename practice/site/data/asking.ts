import { AsyncLocalStorage } from 'node:async_hooks';

/** Who is answered just now, the streamer or a guest: all that runs for a request can ask. */
const answering = new AsyncLocalStorage<'guest'>();

export const isForGuest = () => answering.getStore() === 'guest';

export function answerGuest(answer: () => void): void {
  answering.run('guest', answer);
}
