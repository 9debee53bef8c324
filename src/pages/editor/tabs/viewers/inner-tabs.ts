/** The parts of the record: which there are, and which is shown. */
import { type ReadonlySignal, signal } from '@preact/signals';
import { topTab } from '../../frame/tabs.ts';
import { goOnAtTitle, type IconName } from '../../ui/index.ts';
import { readRecordings, recordings } from './clips/recordings.ts';
import { from, period, to } from './conditions.ts';
import { more } from './lists/period.ts';
import { readRanking } from './ranking/ranking.ts';
import { review } from './review/review.ts';

export type InnerTab = 'clips' | 'people' | 'streams' | 'gifts' | 'battles' | 'review';

interface TabFacts {
  label: string;
  icon: IconName;
  isOffered(): boolean;
  count?(): number | undefined;
}

/** In their order. */
export const INNER_TABS: Readonly<Record<InnerTab, TabFacts>> = {
  clips: {
    label: '録画',
    icon: 'scissors',
    isOffered: () => recordings.isOffered.value,
    count: () => recordings.shown.value?.recordings.length,
  },
  people: { label: 'ランキング', icon: 'trophy', isOffered: () => true },
  streams: listTab('配信', 'broadcast', 'streams'),
  gifts: listTab('ギフト', 'gift', 'gifts'),
  battles: listTab('バトル', 'swords', 'battles'),
  review: { label: '分析', icon: 'chart', isOffered: () => review.isOffered.value },
};

function listTab(label: string, icon: IconName, list: 'streams' | 'gifts' | 'battles'): TabFacts {
  return {
    label,
    icon,
    isOffered: () => more.isOffered.value,
    count: () => more.shown.value?.[list].length,
  };
}

const shown = signal<InnerTab>('people');
export const innerTab: ReadonlySignal<InnerTab> = shown;

/** The recordings are what the streamer sees first, unless something else was pressed before they came. */
let awaitsRecordings = false;

/** Whatever is done on the page is a choice to stay there. */
export function stayHere(): void {
  awaitsRecordings = false;
}

export function chooseInnerTab(name: InnerTab): void {
  stayHere();
  shown.value = name;
  if (name === 'review') void readAnd(review.read());
}

/** Each time that the record is opened: a broadcast may have ended since. */
export function ensureViewers(): void {
  awaitsRecordings = true;
  if (recordings.isOffered.value) showFirst();
  void readAnd(review.read());
  readPeriod();
  void readAnd(readRecordings()).then((isAnswered) => {
    // Behind another tab it would scroll that one to its top. The record's next opening shows them first, too.
    if (isAnswered && awaitsRecordings && topTab.peek()?.name === 'viewers') showFirst();
  });
}

/** The days have changed. */
export function readPeriod(): void {
  void readRanking();
  void readAnd(more.read());
}

/** Shows who came on this day. */
export function seeDay(day: string): void {
  period.value = 'custom';
  from.value = day;
  to.value = day;
  chooseInnerTab('people');
  readPeriod();
  setTimeout(goOnAtTitle);
}

function showFirst() {
  const first = recordings.shown.value?.recordings.length ? 'clips' : 'people';
  if (shown.value === first) return;
  shown.value = first;
  // Not where the former part was left.
  requestAnimationFrame(() => scrollTo(0, 0));
}

/** Who stands on a part that the site no longer offers is led to one that is always there. */
async function readAnd<Result>(reading: Promise<Result>): Promise<Result> {
  const result = await reading;
  if (!INNER_TABS[shown.value].isOffered()) shown.value = 'people';
  return result;
}
