import { type ReadonlySignal, signal } from '@preact/signals';

/** Where one can be in the overlay tab. */
export type Place = 'home' | 'gift' | 'like' | 'myscreen' | 'collect';

const opened = signal<{ place: Place }>({ place: 'home' });
/** Also one that is chosen again is news: another window may have changed what it shows. */
export const openedPlace: ReadonlySignal<{ place: Place }> = opened;

export function openPlace(place: Place): void {
  opened.value = { place };
}
