import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';

/** Another of the set's overlays, which stands beside the smart bar and is set up in the same place. */
interface BarNeighbour {
  Box: ComponentType<{ onSettings(): unknown }>;
  Form: ComponentType<{ onClose(): unknown }>;
}

const registered = signal<BarNeighbour | null>(null);
export const barNeighbour: ReadonlySignal<BarNeighbour | null> = registered;

export function registerBesideBar(neighbour: BarNeighbour): void {
  registered.value = neighbour;
}
