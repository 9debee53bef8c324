import { errorText } from './error-text.ts';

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
/** Packed, a thousandth of it can arrive, and unpacked it would take the memory and the time of a live. */
const LARGEST_ANSWER = 50_000_000;
const MOST_REDIRECTS = 5;

/** The text of the answer. Fails with an `HttpRefusal`, or with what kept the answer away. */
export async function askWeb(
  address: string,
  { signal, timeLimitMs = REQUEST_TIMEOUT_MS, ...request }: RequestInit & { timeLimitMs?: number } = {},
): Promise<string> {
  const limit = AbortSignal.timeout(timeLimitMs);
  try {
    const response = await fetchWeb(address, { ...request, signal: signal ? AbortSignal.any([signal, limit]) : limit });
    const text = await textOf(response);
    if (!response.ok) throw new HttpRefusal(response.status, text);
    return text;
  } catch (error) {
    throw requestError(error);
  }
}

/**
 * `fetch`, which nobody out there can send on to a program of this machine, our own server for one. A redirect leads to
 * the same origin or over https to another; any other is the answer itself. What is sent in a body goes to no third.
 */
export async function fetchWeb(address: string, request: RequestInit, redirects = 0): Promise<Response> {
  const response = await fetch(address, { ...request, redirect: 'manual' });
  const place = response.headers.get('location');
  const isRedirect = response.status >= 300 && response.status < 400 && place !== null;
  if (!isRedirect || request.body || redirects === MOST_REDIRECTS) return response;

  const next = new URL(place, address);
  const headers = new Headers(request.headers);
  if (next.origin !== new URL(address).origin) {
    if (next.protocol !== 'https:' || THIS_MACHINE.test(next.hostname)) return response;
    headers.delete('authorization');
  }
  await response.body?.cancel();
  return fetchWeb(next.href, { ...request, headers }, redirects + 1);
}

const THIS_MACHINE = /(?:^|\.)localhost\.?$|^(?:127|0)\.[\d.]+$|^\[::/;

async function textOf({ body }: Response): Promise<string> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of body ?? []) {
    size += piece.length;
    if (size > LARGEST_ANSWER) throw new Error('応答が大きすぎます');
    pieces.push(piece);
  }
  return new TextDecoder().decode(Buffer.concat(pieces));
}

/** Whether a request has failed only after a long wait. */
export function tookTooLong(error: unknown): boolean {
  const { name, cause } = Object(error);
  return /Timeout/.test(name) || (cause !== undefined && tookTooLong(cause));
}

/** Why a request failed. "fetch failed" says nothing; what it was is in the cause. */
export function requestError(error: unknown): Error {
  if (error instanceof HttpRefusal) return error;
  const { cause } = error as { cause?: NodeJS.ErrnoException };
  return new Error(cause?.code ?? errorText(cause ?? error), { cause: error });
}
