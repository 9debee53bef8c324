/*
 * How the light runs, in ms. These four take as long as the spin; the server plans with the rest.
 */
const FAST_MS = 5000;
const SLOW_MS = 6000;
const FEINT_MS = 1400;
const LAND_MS = 600;

const FAST_STEP = 70;
const SLOW_STEP_MIN = 90;
const SLOW_STEP_MAX = 420;
const LAND_STEP_MIN = 120;
const LAND_HOPS = 3;
/** At the end the light stays on the winner's page, or the pages would flicker. */
const CONVERGE_TAIL_MS = 2000;

/** What the light needs to know of a cell. */
interface Place {
  giftName: string;
  page: number;
  flag: string;
}

/** From this ms of the spin on, the light is here. */
export interface Hop<Entry> {
  at: number;
  entry: Entry;
  mark: 'lit' | 'feint' | 'final';
}

/**
 * All hops of one spin over a ring that is not empty: fast, then slower and slower, a moment on a cell that doesn't win,
 * and with a few hops to the winner. When the winner has no cell, the last cell takes its part.
 */
export function* courseOf<Entry extends Place>(
  ring: readonly Entry[],
  resultGiftName: string,
  seconds: number,
): Generator<Hop<Entry>, undefined> {
  const winner = ring.find(({ giftName }) => giftName === resultGiftName) ?? (ring.at(-1) as Entry);
  const winnerPage = ring.filter(({ page }) => page === winner.page);
  const decoy = ring.find(({ flag }) => flag !== winner.flag) ?? winnerPage.find((entry) => entry !== winner) ?? winner;
  const scale = seconds > 0 ? (seconds * 1000) / (FAST_MS + SLOW_MS + FEINT_MS + LAND_MS) : 1;
  const fast = FAST_MS * scale;
  const slow = SLOW_MS * scale;

  let at = 0;
  for (let position = 1; at < fast + slow; position++) {
    const places = fast + slow - at <= CONVERGE_TAIL_MS ? winnerPage : ring;
    position %= places.length;
    yield { at, entry: places[position] as Entry, mark: 'lit' };
    at += at < fast ? FAST_STEP : SLOW_STEP_MIN + (SLOW_STEP_MAX - SLOW_STEP_MIN) * ease((at - fast) / slow);
  }

  yield { at, entry: decoy, mark: 'feint' };
  at += FEINT_MS * scale;

  const hops = Math.min(LAND_HOPS, winnerPage.length);
  const step = Math.max(LAND_STEP_MIN, Math.round((LAND_MS * scale) / hops));
  const end = winnerPage.indexOf(winner) + winnerPage.length;
  for (let left = hops - 1; left >= 0; left--) {
    yield { at, entry: winnerPage[(end - left) % winnerPage.length] as Entry, mark: 'lit' };
    at += step;
  }
  yield { at, entry: winner, mark: 'final' };
}

function ease(part: number): number {
  return 1 - (1 - part) ** 2;
}
