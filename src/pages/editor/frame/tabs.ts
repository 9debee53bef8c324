import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';

/** One of the pages under the header. It is drawn when it is first chosen, and stays in the page from then on. */
export interface Tab {
  name: TabName;
  label: string;
  view: ComponentType;
  /** Each time that it is chosen. */
  onShow?(): void;
  /** Before another one is chosen. */
  onLeave?(): void;
}

export type TabName = (typeof ORDER)[number];

/** From the start of the header to its end. */
const ORDER = ['home', 'overlay', 'game', 'real', 'mobile', 'viewers', 'store'] as const;

const STORED = 'qvr-toptab';

const registered = signal<readonly Tab[]>([]);
const chosen = signal<TabName | null>(null);

export const tabs: ReadonlySignal<readonly Tab[]> = registered;
export const topTab: ReadonlySignal<TabName | null> = chosen;

export function registerTab(tab: Tab): void {
  registered.value = [...registered.value, tab].sort((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));
}

/** A name that has no tab shows the first one. */
export function setTopTab(name: string): void {
  const tab = registered.value.find((one) => one.name === name) ?? registered.value[0];
  if (!tab) return;
  const former = registered.value.find((one) => one.name === chosen.value);
  if (former !== tab) former?.onLeave?.();
  chosen.value = tab.name;
  try {
    localStorage.setItem(STORED, tab.name);
  } catch {
    // Then the editor starts on the first tab.
  }
  tab.onShow?.();
}

export function lastTopTab(): string {
  try {
    return localStorage.getItem(STORED) ?? '';
  } catch {
    return '';
  }
}
