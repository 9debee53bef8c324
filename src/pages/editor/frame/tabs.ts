import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { leftHere, remember, remembered } from '../saving/browser-storage.ts';

/** One of the pages under the header. It is drawn when it is first chosen, and stays in the page from then on. */
export interface Tab {
  name: TabName;
  label: string;
  isBeta?: true;
  view: ComponentType;
  /** Which of its views is shown, where it has several: each is found where it was left. */
  place?: ReadonlySignal<string>;
  /** Why it has a dot. Empty for none. */
  news?: ReadonlySignal<string>;
  /** Each time that it is chosen. */
  onShow?(): void;
  /** Before any tab is chosen, also this one again: that leads back to its beginning. */
  onLeave?(): void;
}

export type TabName = (typeof ORDER)[number];

/** From the start of the header to its end. */
const ORDER = ['home', 'overlay', 'game', 'real', 'mobile', 'viewers', 'store'] as const;

const STORED = 'qvr-toptab';
const SENT_TO = 'qvr-toptab-go';
const SENDABLE = ['home', 'overlay', 'game', 'viewers'];

const registered = signal<readonly Tab[]>([]);
const chosen = signal<Tab | null>(null);
const marked = signal<Tab | null>(null);

export const tabs: ReadonlySignal<readonly Tab[]> = registered;
export const topTab: ReadonlySignal<Tab | null> = chosen;
/** The one that the header marks: what it leads to may be shown by another. */
export const markedTab: ReadonlySignal<Tab | null> = marked;
/** What the streamer looks at: a tab, and its view where it has several. */
export const shownView = computed(() => `${chosen.value?.name} ${chosen.value?.place?.value}`);

export function registerTab(tab: Tab): void {
  registered.value = [...registered.value, tab].sort((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));
}

/** A name that has no tab shows the home page, or else the sets. `from`: leads there, and the way back leads to it. */
export function setTopTab(name: string, from?: Tab): void {
  const tab = [name, 'home', 'game'].map((wanted) => registered.value.find((one) => one.name === wanted)).find(Boolean);
  if (!tab) return;
  chosen.value?.onLeave?.();
  chosen.value = tab;
  marked.value = from ?? tab;
  remember(STORED, marked.value.name);
  tab.onShow?.();
}

/** The store is never where the program starts. */
export function lastTopTab(): string {
  const name = remembered(STORED) ?? '';
  return name === 'store' ? '' : name;
}

/** Another page sends the streamer to this tab. Null when none does. */
export function tabSentTo(): string | null {
  const sent = leftHere(SENT_TO) ?? '';
  return SENDABLE.includes(sent) && registered.value.some(({ name }) => name === sent) ? sent : null;
}
