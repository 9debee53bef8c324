import { errorText } from '../common/error-text.ts';
import type { Services } from './services.ts';

/** The ordered end of the server. It runs once, and nothing that fails in it keeps the process alive. */
export interface Shutdown {
  gracefulShutdown(): Promise<void>;
}

/** What must end with the server; `index.ts` lists it. */
export interface LastSteps {
  /** Run one after the other, each waited for; each has a time limit of its own. */
  inOrder: (() => unknown)[];
  /** Run right before the exit, also when a signal ends the process; nothing is waited for. */
  atExit: (() => void)[];
}

export function createShutdown(services: Pick<Services, 'log' | 'shell'>, steps: LastSteps): Shutdown {
  let shuttingDown = false;

  function exit() {
    for (const step of steps.atExit) {
      try {
        step();
      } catch (error) {
        services.log.warn('app', errorText(error));
      }
    }
    process.exit(0);
  }

  // Whoever sends a signal wants the process gone now.
  process.on('SIGTERM', exit);
  process.on('SIGINT', exit);

  return {
    async gracefulShutdown() {
      if (shuttingDown) return;
      shuttingDown = true;
      for (const step of steps.inOrder) {
        try {
          await step();
        } catch (error) {
          services.log.warn('app', errorText(error));
        }
      }
      services.shell.send({ type: 'shutdown-done' });
      exit();
    },
  };
}
