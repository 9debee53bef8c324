import { asRecord } from '../../rules/values.ts';

const CODES = new Set<unknown>([
  // No name.
  'ENOTFOUND',
  'EAI_AGAIN',
  // No route.
  'ENETDOWN',
  'ENETUNREACH',
  'EHOSTDOWN',
  'EHOSTUNREACH',
  'EADDRNOTAVAIL',
  // No connection or no answer in time.
  'ETIMEDOUT',
  'ECONNABORTED',
  'UND_ERR_CONNECT_TIMEOUT',
]);

/** Whether nobody was there to refuse: mostly the streamer's own line is away. */
export function isUnanswered(error: unknown): boolean {
  const { code, name, cause } = asRecord(error);
  return CODES.has(code) || name === 'TimeoutError' || (cause !== undefined && isUnanswered(cause));
}
