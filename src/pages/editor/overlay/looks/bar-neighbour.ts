import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import type { SavedRecord } from '../../saving/saved-record.ts';

/** Another of the set's overlays, which stands beside the smart bar and is set up in the same place. */
interface BarNeighbour {
  Box: ComponentType<{ onSettings(): unknown }>;
  Form: ComponentType<{ onClose(): unknown }>;
  /** For the way back, while its form is open. */
  lastChange(): Pick<SavedRecord<object>, 'undo' | 'redo'> | null;
}

const registered = signal<BarNeighbour | null>(null);
export const barNeighbour: ReadonlySignal<BarNeighbour | null> = registered;

export function registerBesideBar(neighbour: BarNeighbour): void {
  registered.value = neighbour;
}

/** Its form is open. */
export const isNeighbourOpen = signal(false);
