import { signal } from '@preact/signals';

/** The line along the window's upper edge, seen from the corner of the eye: a live runs, or its effects don't. */
export const tally = signal<'off' | 'live' | 'broken'>('off');
