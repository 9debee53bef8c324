import { type ReadonlySignal, signal } from '@preact/signals';

const opened = signal<string | null>(null);

/** The game whose settings are shown in the open set. */
export const openedGame: ReadonlySignal<string | null> = opened;

export function openGameSettings(id: string): void {
  opened.value = id;
}

export function closeGameSettings(): void {
  opened.value = null;
}
