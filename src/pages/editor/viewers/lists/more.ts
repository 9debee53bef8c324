import { computed } from '@preact/signals';
import type { ViewerMore } from '../../../../rules/viewer-records.ts';
import { ask } from '../../saving/request.ts';
import { periodFields } from '../conditions.ts';
import { createSource, withLists } from '../source.ts';

/** The streams, gifts and battles of the period. */
export const more = createSource<ViewerMore>(async (question) => {
  const answer = await ask<ViewerMore>('GET', `/api/web/viewers/more?${question}`);
  return withLists(answer, 'streams', 'gifts', 'battles');
});

const question = computed(() => periodFields.value && String(new URLSearchParams(periodFields.value)));

export async function readMore(): Promise<void> {
  if (question.value !== null) await more.read(question.value);
}

/** The answer in view is that for the period above it. Else it only stands there until the next one comes. */
export const isCurrent = computed(() => more.shown.value !== null && more.shown.value.question === question.value);
