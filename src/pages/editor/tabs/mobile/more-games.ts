import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';

const more = signal<ComponentType | null>(null);

/** What stands behind the tab's games, in the same rows. */
export const moreGames: ReadonlySignal<ComponentType | null> = more;

export function registerMoreGames(view: ComponentType): void {
  more.value = view;
}
