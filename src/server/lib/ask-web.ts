import { errorText } from './guard.ts';

/** There was an answer, but not with what was asked for. */
export class HttpRefusal extends Error {
  readonly status: number;
  /** What the answer says. */
  readonly text: string;
  constructor(status: number, text: string) {
    super(`HTTP ${status}`);
    this.status = status;
    this.text = text;
  }
}

const REQUEST_TIMEOUT_MS = 15_000;

/** The text of the answer. Fails with an `HttpRefusal`, or with what kept the answer away. */
export async function askWeb(address: string, { signal, ...request }: RequestInit = {}): Promise<string> {
  const limit = AbortSignal.timeout(REQUEST_TIMEOUT_MS);
  try {
    const response = await fetch(address, { ...request, signal: signal ? AbortSignal.any([signal, limit]) : limit });
    const text = await response.text();
    if (!response.ok) throw new HttpRefusal(response.status, text);
    return text;
  } catch (error) {
    throw requestError(error);
  }
}

/** Why a request failed. "fetch failed" says nothing; what it was is in the cause. */
export function requestError(error: unknown): Error {
  if (error instanceof HttpRefusal) return error;
  const { cause } = error as { cause?: NodeJS.ErrnoException };
  return new Error(cause?.code ?? errorText(cause ?? error), { cause: error });
}
