/** Where in the store the streamer is, and what is looked for there. */
import { type ReadonlySignal, signal } from '@preact/signals';
import { signInFirst } from '../../frame/place.ts';
import { setTopTab } from '../../frame/tabs.ts';
import { mine, readMine, readStore } from './store-list.ts';
import { ALL, type SORTS, type Wanted } from './works.ts';

export type View = 'list' | 'owned' | 'sell' | 'profile';

const shown = signal<View>('list');
export const view: ReadonlySignal<View> = shown;

const sought = signal<Wanted>(ALL);
export const wanted: ReadonlySignal<Wanted> = sought;
export const sort = signal<keyof typeof SORTS>('pop');

export function showView(name: View): void {
  if (name === 'sell' && signInFirst('store')) return;
  shown.value = name;
  ensureStore();
}

export function narrow(fields: Partial<Wanted>): void {
  sought.value = { ...sought.peek(), ...fields };
}

export function showCreator(shop: number): void {
  narrow({ shop });
  showView('list');
  scrollToTop();
}

/** For what begins above what was pressed. By then it is drawn. */
export function scrollToTop(): void {
  requestAnimationFrame(() => scrollTo(0, 0));
}

/**
 * Each time that the tab is opened, or another view. What was bought elsewhere is there, and whoever sells sees how far the
 * works are by now.
 */
export function ensureStore(): void {
  void readStore();
  if (!mine.peek() || shown.peek() === 'sell') void readMine();
}

export function openStore(name: View): void {
  shown.value = name;
  setTopTab('store');
}

/** What was looked for among the overlays. */
export function searchStore(words: string): void {
  narrow({ words });
  openStore('list');
}
