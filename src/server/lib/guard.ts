import { errorText } from '../../common/error-text.ts';
import type { LogCategory, Services } from '../services.ts';

/**
 * Runs one side step of a live event. Whatever it throws, at once or later, costs that step alone and leaves one
 * warning in the session log; where it came from is told at the debug level.
 */
export function guard(log: Pick<Services['log'], 'debug' | 'warn'>, category: LogCategory, step: () => unknown): void {
  function failed(error: unknown) {
    log.warn(category, errorText(error));
    if (error instanceof Error && error.stack) log.debug(category, error.stack);
  }
  try {
    const running = step();
    if (running instanceof Promise) running.catch(failed);
  } catch (error) {
    failed(error);
  }
}
