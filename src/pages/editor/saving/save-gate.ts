import { noteLeaving } from './request.ts';

/**
 * What is saved after a pause registers here. Before the page turns to another set, slot or view, the gate sends all of
 * it, so that no value can land in the place that comes next.
 */
interface SavesLater {
  flush(): Promise<unknown>;
  /** Sends what isn't saved yet with requests that outlive the page. */
  leave?(): void;
}

const registered = new Set<SavesLater>();

/** Gives the way to leave again. */
export function registerSave(flush: SavesLater['flush'], leave?: SavesLater['leave']): () => void {
  const saves = { flush, ...(leave && { leave }) };
  registered.add(saves);
  return () => registered.delete(saves);
}

/** Ends when every save has ended. One that fails tells the streamer itself, and holds nothing up. */
export async function flushSaves(): Promise<void> {
  await Promise.allSettled([...registered].map(async ({ flush }) => flush()));
}

const ENDING_LIMIT_MS = 5000;
let hasEnded = false;

/**
 * Before somebody signs in or out. From then on the page's requests go to another account, whose data a late save would
 * replace: all goes out now, and what can't is left behind.
 */
export async function endSaves(): Promise<void> {
  await Promise.race([flushSaves(), new Promise((resolve) => setTimeout(resolve, ENDING_LIMIT_MS))]);
  hasEnded = true;
  // A press in this page shows that the streamer hasn't left it after all.
  for (const press of ['pointerdown', 'keydown']) addEventListener(press, goOnSaving, { capture: true, once: true });
}

function goOnSaving() {
  hasEnded = false;
}

/** The page is about to be gone. */
function leaveSaves(): void {
  if (hasEnded) return;
  for (const { leave } of registered) leave?.();
}

/** For the page's start. */
export function saveOnLeaving(): void {
  addEventListener('beforeunload', noteLeaving);
  addEventListener('pagehide', leaveSaves);
  // A page that is out of sight may be ended without a word. Most of them come back: so it is saved as at any other time.
  document.addEventListener('visibilitychange', () => document.hidden && !hasEnded && flushSaves());
}
