import { type ReadonlySignal, signal } from '@preact/signals';

/** Tables become cards, and words and numbers short ones. */
const query = matchMedia('(width <= 720px)');
const matches = signal(query.matches);
query.addEventListener('change', () => {
  matches.value = query.matches;
});

export const isNarrow: ReadonlySignal<boolean> = matches;
