import { textOf } from '../../rules/text.ts';
import type { LogCategory, Services } from '../services.ts';
import { ERROR_WORDS } from './error-words.ts';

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

/** What a line says of an error. Where only a technician would understand it, words for everybody come first. */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return textOf(error);
  const { code, cause, message, name } = error as NodeJS.ErrnoException;
  if (message === 'fetch failed' && cause) return errorText(cause);
  const text = message || name;
  const words = ERROR_WORDS.get(code) ?? ERROR_WORDS.get(message) ?? ERROR_WORDS.get(name);
  return words ? `${words} [${text}]` : text;
}
