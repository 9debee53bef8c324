import { computed, signal } from '@preact/signals';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { sets } from './set-list.ts';

/** Sets of the real world stand on a tab of their own, where there is one, and not among the games'. */

const isReal = signal<(set: WebSet) => boolean>(() => false);

export function registerRealSets(belongs: (set: WebSet) => boolean): void {
  isReal.value = belongs;
}

export const gameSets = computed(() => sets.value?.filter((set) => !isReal.value(set)));
export const realSets = computed(() => sets.value?.filter((set) => isReal.value(set)));
