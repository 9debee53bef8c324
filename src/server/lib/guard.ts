import { textOf } from '../../rules/text.ts';
import type { LogCategory, Services } from '../services.ts';

/**
 * Runs one side step of a live event. Whatever it throws, at once or later, costs that step alone and leaves one
 * warning in the session log.
 */
export function guard(log: Pick<Services['log'], 'warn'>, category: LogCategory, step: () => unknown): void {
  const failed = (error: unknown) => log.warn(category, errorText(error));
  try {
    const running = step();
    if (running instanceof Promise) running.catch(failed);
  } catch (error) {
    failed(error);
  }
}

/** What a log line says of an error. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message || error.name : textOf(error);
}
