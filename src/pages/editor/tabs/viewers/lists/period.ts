import { computed } from '@preact/signals';
import type { ViewerMore } from '../../../../../rules/editor/viewer-records.ts';
import { ask } from '../../../saving/request.ts';
import { periodFields } from '../conditions.ts';
import { MORE } from '../shapes.ts';
import { createSource, inShape } from '../source.ts';

const question = computed(() => periodFields.value && String(new URLSearchParams(periodFields.value)));

/** The streams, gifts and battles of the period. */
export const more = createSource<ViewerMore>(question, async (asked) => {
  const answer = await ask('GET', `/api/web/viewers/more?${asked}`);
  return inShape(answer, MORE, 'streams', 'gifts', 'battles');
});
