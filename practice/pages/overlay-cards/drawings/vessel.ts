/*
 * Turns events into an amount through amountOf and shows it as part of a goal. A gauge stops
 * there, while the other vessels also drop a picture or a word into the pot. The amount, the
 * column heights and the elements inside belong together, so clear resets all three.
 */
import type { CardValues } from '../../../../src/rules/overlay/card-definition.ts';
import { ovTriggers } from '../../../../src/rules/overlay/catalogue/sites.ts';
import { type CreateDrawing, make, makePicture, type StageEvent } from '../stage.ts';

const COLUMNS = 8;

/** Something that fills: a gauge, a jar with gifts in it, a tree with gifts on it. */
export const vessel: CreateDrawing = (stage, kind) => {
  const isGauge = kind.startsWith('goal-');
  const title = make(stage, 'title');
  const pot = make(stage, `pot pot-${isGauge ? 'gauge' : kind}`);
  const inside = make(pot, 'inside');
  const count = make(stage, 'count');
  let values: CardValues = {};
  let amount = 0;
  let heights = Array<number>(COLUMNS).fill(0);

  function show() {
    const goal = Number(values.goal ?? values.full);
    // Capped at 1, though the count goes on: 150 of 100 is a full pot that reads 150 / 100.
    const part = Math.min(1, amount / goal);
    // The first colour is the right end of the gradient, the second the left.
    const [end, start] = String(values.bar ?? '#ff7a45,#ffd34d').split(',');
    stage.style.setProperty('--part', String(part));
    stage.style.setProperty('--ink', `linear-gradient(90deg, ${start}, ${end})`);
    title.textContent = String(values.title ?? values.pet ?? '');
    count.textContent = `${amount} / ${goal}${values.percent ? `　${Math.round(part * 100)}%` : ''}`;
    pot.classList.toggle('full', part === 1);
  }

  function clear() {
    amount = 0;
    heights = heights.map(() => 0);
    inside.replaceChildren();
    show();
  }

  return {
    look(news) {
      values = news;
      stage.style.setProperty('--size', String(values.size ?? 1));
      stage.style.setProperty('--glow', values.star === false ? '0' : `${values.glow ?? 0}%`);
      stage.dataset.snow = String(values.snow ?? '');
      show();
    },
    take(event) {
      const added = amountOf(event, kind, values);
      if (added === 0) return;
      // It was full for everybody to see.
      if (!isGauge && amount >= Number(values.full)) clear();
      amount += added;
      show();
      if (isGauge) return;
      if (event.is !== 'gift') {
        make(inside, 'falls name', event.is === 'like' ? '❤' : event.who);
        return;
      }
      // It rolls to where there is room.
      const near = Array.from({ length: 4 }, () => Math.floor(Math.random() * COLUMNS));
      // The lowest of four random columns wins, and the first of equals.
      const column = near.reduce((best, one) => ((heights[one] ?? 0) < (heights[best] ?? 0) ? one : best));
      const isSpecial = event.name === values.special;
      // 1 coin gives 10, 1023 coins give 19, and from 2047 on it stays at 20, before the card's
      // own size is applied.
      const size = (isSpecial ? 24 : Math.min(20, 9 + Math.log2(event.coins + 1))) * Number(values.size ?? 1);
      const picture = makePicture(inside, 'falls', event.picture);
      Object.assign(picture.style, {
        width: `${size}%`,
        left: `${(column * (100 - size)) / (COLUMNS - 1)}%`,
        bottom: `${heights[column]}%`,
      });
      // A column that reaches 90 starts again near the bottom: 85 and a picture of size 10 make
      // 92, so 2.
      heights[column] = ((heights[column] ?? 0) + size * 0.7) % 90;
    },
    clear,
  };
};

function amountOf(event: StageEvent, kind: string, values: CardValues): number {
  if (event.is === 'drawn' || !ovTriggers(kind).includes(event.is)) return 0;
  switch (event.is) {
    case 'gift':
      return event.coins * event.count;
    case 'like':
      return event.count;
    case 'subscribe':
      if (kind === 'goal-sub') return event.count;
      // Subscriptions count as coins here, by default 300 each, and only if the card lets them.
      return values.trigSub || values.subLine ? event.count * Number(values.subCoins ?? 300) : 0;
    default:
      return 1;
  }
}
