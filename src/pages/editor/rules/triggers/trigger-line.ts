import type { TriggerType } from '../../../../rules/matching/trigger-match.ts';
import { fillPhrase } from '../../../../rules/phrases.ts';
import type { TriggerSettings } from '../../../../rules/records.ts';
import { textOf, withCommas } from '../../../../rules/text.ts';
import { isKeyOf, numberOr } from '../../../../rules/values.ts';
import { pageText, quoted } from '../../ui/index.ts';
import { COIN_LABELS, coinSourceOf } from './coin-sources.ts';
import { boundsOf } from './coin-tile.ts';

/** A trigger in one line. `isName`: it is what somebody has named, and no word to translate. */
export type TriggerLine = Readonly<{ text: string; isName?: boolean }>;

/** Empty for a kind that this page doesn't know. */
export function triggerLine({ triggerType, triggerData }: TriggerOf): TriggerLine {
  return isKeyOf(LINES, triggerType) ? LINES[triggerType](triggerData) : { text: '' };
}

type TriggerOf = Readonly<{ triggerType: string; triggerData: TriggerSettings }>;

const FOLLOWS = { stream: '', every: '（毎回）', forever: '（ずっと1人1回）' };

const LINES: Readonly<Record<TriggerType, (data: TriggerSettings) => TriggerLine>> = {
  gift(data) {
    if (data.giftMode === 'coin') return { text: data.coinMode === 'cumulative' ? totalLine(data) : rangeLine(data) };
    return data.giftName ? { text: textOf(data.giftName), isName: true } : { text: '(未設定)' };
  },
  subscribe: ({ mode, count }) => ({ text: mode === 'total' ? withCount('累計{n}個ごと', count ?? 5) : '1個ごと' }),
  like: ({ mode, count }) => ({ text: withCount(mode === 'total' ? '累計 {n}いいね' : '1人 {n}いいね', count) }),
  follow: ({ count, followRepeat }) => ({
    text: withCount(`{n}フォロー${isKeyOf(FOLLOWS, followRepeat) ? FOLLOWS[followRepeat] : ''}`, count),
  }),
  chat: ({ mode, keyword }) =>
    mode === 'keyword' ? { text: quoted(textOf(keyword ?? '')), isName: true } : { text: 'すべて' },
  custom: () => ({ text: '常時' }),
};

/** Looked up with its number, for some languages say it in another way of one. */
function withCount(text: string, count: unknown): string {
  return pageText(fillPhrase(text, { n: textOf(count ?? '') }));
}

function totalLine(data: TriggerSettings): string {
  const whose = data.coinSource ? COIN_LABELS[coinSourceOf(data)] : '全サイト';
  const threshold = numberOr(data.threshold, null);
  return `${whose}の合計 ${threshold === null ? '?' : amount(data, threshold)}${data.repeat === 'once' ? '(1回)' : ''}`;
}

function rangeLine(data: TriggerSettings): string {
  const label = COIN_LABELS[coinSourceOf(data)];
  const { min, max } = boundsOf(data);
  if (min === null) return max === null ? `${label} 金額を問わない` : `${label} ${amount(data, max)}以下`;
  if (max === null) return `${label} ${amount(data, min)}以上`;
  return min === max ? `${label} ちょうど${amount(data, min)}` : `${label} ${amount(data, min)}〜${amount(data, max)}`;
}

function amount(data: TriggerSettings, coins: number): string {
  return `${coinSourceOf(data) === 'superchat' ? '¥' : ''}${withCommas(coins)}`;
}
