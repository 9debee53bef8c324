/** What the streamer looks at: which days, whose, and in which order. It stays as it was left while the page lives. */
import { computed, signal } from '@preact/signals';
import type { ViewerSite } from '../../../../rules/editor/viewer-records.ts';

export type Period = 'today' | '7d' | 'month' | 'all' | 'custom';
export type Sort = 'coins' | 'comments' | 'likes' | 'days';

export const period = signal<Period>('7d');
/** Both days are part of a period that the streamer has chosen. */
export const from = signal('');
export const to = signal('');
export const sort = signal<Sort>('coins');
/** Empty for all. */
export const site = signal<ViewerSite | ''>('');
/** What stands in the field, and what of it the list was last asked for. */
export const typed = signal('');
export const search = signal('');

/** The member site's, which begins with the streamer's midnight. Empty until it has said so. */
export const today = signal('');

/** As the site is asked for it. Null while one of the two days is missing: then nothing is asked. */
export const periodFields = computed(() => {
  if (period.value !== 'custom') return { period: period.value };
  return from.value && to.value ? { period: period.value, from: from.value, to: to.value } : null;
});
