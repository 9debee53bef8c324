import { type ReadonlySignal, signal } from '@preact/signals';
import { ask } from '../saving/request.ts';

/** Whether the member site can be reached. Asked only when something that needs it has failed. */

const PAUSE_MS = 60_000;

const isAway = signal(false);
export const isSiteAway: ReadonlySignal<boolean> = isAway;

let isAsking = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Tells what a request to the site has shown. When the page believes otherwise, it asks the site itself. */
export function siteAnswered(hasAnswered: boolean): void {
  if (hasAnswered === isAway.value) void connCheck();
}

async function connCheck(): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  clearTimeout(timer);
  const { ok, data } = await ask<{ ok?: unknown }>('GET', '/api/site-ping');
  isAsking = false;
  isAway.value = !(ok && data.ok);
  if (isAway.value) timer = setTimeout(connCheck, PAUSE_MS);
}
