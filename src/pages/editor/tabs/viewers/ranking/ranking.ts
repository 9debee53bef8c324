import { computed } from '@preact/signals';
import { ymd } from '../../../../../rules/days.ts';
import type { ViewerList } from '../../../../../rules/editor/viewer-records.ts';
import { ask } from '../../../saving/request.ts';
import { pageText } from '../../../ui/index.ts';
import { periodFields, search, site, sort, today, typed } from '../conditions.ts';
import { VIEWER_LIST } from '../shapes.ts';
import { createSource, inShape } from '../source.ts';
import { stopMarking } from './marking.ts';
import { sampleList } from './sample-rows.ts';

export interface Ranking extends ViewerList {
  /** How many rows have come. During a live somebody may come twice, and stands here once. */
  received: number;
  /** The account has no records, and these people don't exist. */
  isSample: boolean;
}

const PAGE = 50;

const question = computed(() => {
  if (!periodFields.value) return null;
  const asked = new URLSearchParams({ ...periodFields.value, sort: sort.value, limit: String(PAGE) });
  if (search.value) asked.set('q', search.value);
  if (site.value) asked.set('site', site.value);
  return String(asked);
});

/** What the page that is being asked for is added to. */
let former: Ranking | null = null;

export const ranking = createSource<Ranking>(question, async (asked) => {
  const before = former;
  const path = `/api/web/viewers?${asked}&offset=${before?.received ?? 0}`;
  const answer = inShape(await ask('GET', path), VIEWER_LIST);
  if (!answer.ok) return answer;
  const { data } = answer;
  if (data.today) today.value = data.today;
  if (!data.empty) return { ...answer, data: withPage(before, data) };

  today.value ||= ymd(new Date());
  stopMarking();
  const wanted = { site: site.value, sort: sort.value, search: search.value };
  const list = sampleList(today.value, pageText, wanted);
  return { ...answer, data: { ...list, received: list.rows.length, isSample: true } };
});

export async function readRanking(page: 'first' | 'next' = 'first'): Promise<void> {
  former = page === 'next' ? ranking.shown.value : null;
  await ranking.read();
}

function withPage(before: Ranking | null, page: ViewerList): Ranking {
  const { rows } = page;
  const known = new Set(before?.rows.map(({ viewerId }) => viewerId));
  return {
    ...page,
    rows: [...(before?.rows ?? []), ...rows.filter(({ viewerId }) => !known.has(viewerId))],
    received: (before?.received ?? 0) + rows.length,
    isSample: false,
  };
}

const PAUSE_MS = 350;
let waiting: ReturnType<typeof setTimeout> | undefined;

/** The list follows when the streamer has stopped typing, wherever on the page they are by then. */
export function searchFor(text: string): void {
  typed.value = text;
  clearTimeout(waiting);
  waiting = setTimeout(() => {
    search.value = typed.value.trim();
    void readRanking();
  }, PAUSE_MS);
}
