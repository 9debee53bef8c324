import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import type { IconName } from '../../ui/index.ts';

/** What the home tab shows in place of the welcome view. */
export interface HomeView {
  name: (typeof ORDER)[number];
  label: string;
  icon: IconName;
  /** Below its title. */
  text: string;
  view: ComponentType;
  /** Why it has a dot. Empty for none. */
  news?: ReadonlySignal<string>;
  /** Each time that it is chosen. */
  onShow?(): void;
}

const ORDER = ['guide', 'updates', 'partner'] as const;

const registered = signal<readonly HomeView[]>([]);
const chosen = signal('');

export const homeViews: ReadonlySignal<readonly HomeView[]> = registered;
/** Null: the welcome view. */
export const homeView = computed(() => registered.value.find(({ name }) => name === chosen.value) ?? null);

export const homePlace = computed(() => homeView.value?.name ?? '');

export function registerHomeView(view: HomeView): void {
  registered.value = [...registered.value, view].sort((a, b) => ORDER.indexOf(a.name) - ORDER.indexOf(b.name));
}

/** Any other name shows the welcome view. */
export function setHomeView(name: HomeView['name'] | ''): void {
  chosen.value = name;
  homeView.peek()?.onShow?.();
}
