import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { NEW_OVERLAYS, type OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { ovById } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { topTab } from '../../../frame/tabs.ts';
import { loadRankings, rankings } from '../../looks/index.ts';
import { overlayCard } from '../card/card.ts';
import { finder, openedPane } from '../find/filters.ts';
import { ovAvail } from '../offered/index.ts';

interface ShownCard {
  /** A kind, a bundle or a ranking. */
  id: string;
  /** None for a ranking. */
  kind: OverlayKind | null;
}

/** Whatever is still missing by then comes later, in its own place. */
const WAIT_MS = 1200;

const wanted = computed((): readonly ShownCard[] =>
  openedPane.value
    ? []
    : finder.value.cards.map((id) => ({ id, kind: finder.value.kindShownFor(id) ?? ovById(id) ?? null })),
);
const keyOf = (cards: readonly ShownCard[]) => cards.map(({ id, kind }) => `${id}:${kind?.id}`).join();

const shown = signal<readonly ShownCard[]>([]);
/** The former ones stay until the new ones have been read: the page neither empties nor jumps. */
export const shownCards: ReadonlySignal<readonly ShownCard[]> = shown;
/** The first cards aren't there yet. */
export const isFirstWait = computed(() => shown.value.length === 0 && wanted.value.length > 0);

export function followCards(): void {
  whenIdle(prepareShelf);
  let key = '';
  effect(() => {
    const cards = wanted.value;
    if (topTab.value?.name !== 'overlay' || keyOf(cards) === key) return;
    key = keyOf(cards);
    const mine = key;
    // What is on screen already is up to date, or being changed.
    const old = new Set(shown.peek().map(({ id, kind }) => kind?.id ?? id));
    const reads = cards.flatMap(({ id, kind }) => (old.has(kind?.id ?? id) ? [] : [read(kind)]));
    const isThere = cards.every(({ kind }) => (kind ? overlayCard(kind.id)?.isRead.peek() : rankings.value.peek()));
    const show = () => {
      if (mine === key) shown.value = cards;
      prepareOthers();
    };
    if (isThere) queueMicrotask(show);
    else void Promise.race([Promise.all(reads), new Promise((resolve) => setTimeout(resolve, WAIT_MS))]).then(show);
  });
}

/** Safari has no idle callbacks. */
function whenIdle(work: () => void) {
  if ('requestIdleCallback' in window) requestIdleCallback(work);
  else setTimeout(work, 200);
}

/** What the streamer will see first is there when the tab is opened. */
function prepareShelf() {
  for (const { kind } of wanted.peek()) void read(kind);
}

let isPreparing = false;

/** The other shelves, one card after another while nothing else is to be done. */
async function prepareOthers() {
  if (isPreparing) return;
  isPreparing = true;
  for (const kind of NEW_OVERLAYS) {
    if (!ovAvail(kind.id) || kind.setOnly) continue;
    await new Promise<void>(whenIdle);
    if (!overlayCard(kind.id)?.isRead.peek()) await read(kind);
  }
}

/** Also one that was read before: it may have been changed on another device. */
async function read(kind: OverlayKind | null) {
  if (kind) await overlayCard(kind.id)?.read();
  else await rankingsRead();
}

let reading: Promise<void> | null = null;

/** All rankings share one record, which is read once for them. */
function rankingsRead(): Promise<void> {
  reading ??= loadRankings().finally(() => {
    reading = null;
  });
  return reading;
}
