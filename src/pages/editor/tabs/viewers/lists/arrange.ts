/** How the streamer has arranged the lists. It works on what is here already, and stays while the page lives. */
import { signal } from '@preact/signals';
import type { BattleRecord, GiftTotal, StreamDay } from '../../../../../rules/editor/viewer-records.ts';
import { searchable } from '../../../../../rules/text.ts';

export type StreamOrder = 'new' | 'coins' | 'viewers';
export type ResultFilter = 'all' | 'win' | 'lose';

export const streamOrder = signal<StreamOrder>('new');
export const giftSearch = signal('');
export const battleResult = signal<ResultFilter>('all');
export const battleSearch = signal('');

/** What stands open, by its day and its id. */
export const openedStream = signal('');
export const openedBattle = signal('');

export function sortS(streams: readonly StreamDay[], order: StreamOrder): readonly StreamDay[] {
  return order === 'new' ? streams : [...streams].sort((a, b) => b[order] - a[order]);
}

/** The one before it in time, whatever the order on screen. */
export function prevOf(streams: readonly StreamDay[], stream: StreamDay): StreamDay | undefined {
  return streams[streams.indexOf(stream) + 1];
}

export function moreGifts(gifts: readonly GiftTotal[], search: string): readonly GiftTotal[] {
  const has = finder(search);
  return gifts.filter(({ name, top }) => has(name, top?.nickname, top?.uniqueId));
}

export function moreBattles(battles: readonly BattleRecord[], result: ResultFilter, search: string) {
  const has = finder(search);
  return battles.filter(
    (battle) => (result === 'all' || battle.result === result) && has(battle.oppName, battle.oppHandle),
  );
}

function finder(search: string) {
  const wanted = searchable(search.trim());
  return (...texts: (string | undefined)[]) => texts.some((text = '') => searchable(text).includes(wanted));
}
