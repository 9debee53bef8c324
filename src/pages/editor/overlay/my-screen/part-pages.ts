import { signal } from '@preact/signals';
import type { RankingMetric } from '../../../../rules/overlay/overlay-payload.ts';
import { rankLookOf } from '../../../../rules/overlay/ranking-looks.ts';
import { previewAddress } from '../../frame/place.ts';
import { streamAddress } from '../../frame/stream-address.tsx';
import { onWrite } from '../../saving/request.ts';
import { numberNews, rankings, ruleChanges } from '../looks/index.ts';

/** The pages of the parts as the editor shows them: with sample viewers, and without a word to the stream. */

/** What the gift list and the smart bar look like, and for which set. Their rules are counted elsewhere. */
const OF_SET = /^\/api\/web\/(overlay-settings|slots|sets\/[^/]+\/active)\b/;
const OF_KIND = /^\/api\/web\/overlays\/([^/]+)$/;

/** How often what a page shows has been changed, by its view. It is loaded anew for each. */
const changes = signal<Readonly<Record<string, number>>>({});

export function followPartPages(): void {
  const note = (view: string) => {
    changes.value = { ...changes.peek(), [view]: (changes.peek()[view] ?? 0) + 1 };
  };
  onWrite((path) => {
    const [, kind] = OF_KIND.exec(path) ?? [];
    if (kind) note(kind);
    else if (OF_SET.test(path)) note('');
  });
}

/** Where the page is that is asked to show this. */
export function pageOf(query: string): string {
  const view = new URLSearchParams(query).get('view') ?? '';
  // Rankings are told how they look.
  if (view === 'ranking') return previewAddress(`?${query}&preview=1`);
  const isOwn = view === '' || view === 'smart-bar';
  // The others are there as soon as the program has its line to the site.
  const change = isOwn
    ? ruleChanges.value + (changes.value[''] ?? 0)
    : `${changes.value[view] ?? 0}${streamAddress() && 's'}`;
  return previewAddress(`?${query}&preview=1&_=${change}`);
}

/** Rankings look as they are set up now, saved or not, and the smart bar counts along with the live. */
export function tellPages(frames: Iterable<HTMLIFrameElement>): void {
  const record = rankings.value.value;
  const numbers = numberNews.value;
  for (const frame of frames) {
    const query = new URL(frame.src).searchParams;
    const view = query.get('view');
    const tell = (news: object) => frame.contentWindow?.postMessage(news, location.origin);
    if (view === 'smart-bar' && numbers) tell(numbers);
    if (view === 'ranking' && record) {
      tell({ type: 'plumivo-overlay-settings', settings: rankLookOf(record, query.get('metric') as RankingMetric) });
    }
  }
}
