import { cutText, textOf } from '../../../../../rules/text.ts';
import { asList, asRecord, clamp } from '../../../../../rules/values.ts';

/** What makes a wheel spin or a gacha give something out. Each of a card's three lists has its own. */
export interface DrawTrigger {
  /** Off: nothing below counts. */
  on: boolean;
  gifts: readonly string[];
  comment: boolean;
  /** What the comment has to say. */
  word: string;
  like: { on: boolean; mode: 'per_user' | 'total'; count: number };
  /** `repeat`: what counts of somebody who follows again. */
  follow: { on: boolean; count: number; repeat: 'stream' | 'every' | 'forever' };
  sub: boolean;
}

export const MOST_GIFTS = 10;
export const MOST_WORD = 20;
export const MOST_LIKES = 100_000;
export const MOST_FOLLOWS = 10_000;

/** `usualWord`: while none was ever stored. An empty one stays empty. */
export function drawTriggerIn(stored: unknown, usualWord: string): DrawTrigger {
  const { on, gifts, comment, word, like, follow, sub } = asRecord(stored);
  const likes = asRecord(like);
  const follows = asRecord(follow);
  const { repeat } = follows;
  return {
    on: on !== false,
    gifts: giftNames(gifts).slice(0, MOST_GIFTS),
    comment: comment === true,
    word: cutText(textOf(word ?? usualWord).trim(), MOST_WORD),
    like: {
      on: likes.on === true,
      mode: likes.mode === 'per_user' ? 'per_user' : 'total',
      count: countIn(likes.count, 100, MOST_LIKES),
    },
    follow: {
      on: follows.on === true,
      count: countIn(follows.count, 1, MOST_FOLLOWS),
      repeat: repeat === 'every' || repeat === 'forever' ? repeat : 'stream',
    },
    sub: sub === true,
  };
}

export function giftNames(list: unknown): string[] {
  return asList(list).flatMap(
    (name) =>
      textOf(name ?? '')
        .replace(/\s+/g, ' ')
        .trim() || [],
  );
}

function countIn(value: unknown, usual: number, most: number): number {
  const count = Number.parseInt(textOf(value), 10);
  return Number.isNaN(count) ? usual : clamp(count, 1, most);
}
