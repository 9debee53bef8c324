/*
 * Queues draws in waiting and plays them one at a time. Settings arrive through look; take finds
 * the list that an event sets off and starts run if nothing is running. From then on run comes
 * back through timer, first for the lights and then for the pause on the result, until the queue
 * is empty. It puts the draw's list into shown before prizes is read, because opened picks the
 * list by it.
 */
import type { CardValues } from '../../../../src/rules/overlay/card-definition.ts';
import { asList, asRecord, numberOr } from '../../../../src/rules/values.ts';
import { type CreateDrawing, make, type StageEvent } from '../stage.ts';

interface Prize {
  text: string;
  weight: number;
}

interface Draw {
  who: string;
  /** The list that is drawn from, by its place on the card. */
  tpl: number;
  /** What the site has drawn already. */
  place?: number;
}

const DICE = Array.from({ length: 6 }, (_, index) => ({ text: `${index + 1}の目`, weight: 1 }));
const BAG = ['もち', 'だるま', '金の鯛', 'たわし'].map((text, index) => ({ text, weight: 4 - index }));
const SHOWN_MS = 4000;
const MOST_WAITING = 100;

/** Lights run over a list and stop by the weights that were set. */
export const draw: CreateDrawing = (stage, kind) => {
  const title = make(stage, 'title');
  const list = make(stage, 'prizes');
  const result = make(stage, 'result');
  let values: CardValues = {};
  let waiting: Draw[] = [];
  let isRunning = false;
  /** Of the lights, then of the result. */
  let timer = 0;
  /** The wheel and the gacha have three lists. Unless one runs, the one that is open in the editor is shown. */
  let shown: number | undefined;

  const three = () => asRecord(values.wheel ?? values.gacha);
  const opened = () => {
    const { active, sets, names } = three();
    const index = shown ?? numberOr(active, 0);
    return { name: String(asList(names)[index] ?? ''), items: asList(asList(sets)[index]) };
  };

  function prizes(): Prize[] {
    const items = values.wheel || values.gacha ? opened().items : asList(values.list ?? values.prizes);
    if (items.length === 0) return kind === 'kit-chinchiro' ? DICE : BAG;
    return items
      .map(asRecord)
      .map(({ t, p, n }) => ({ text: [t, p].filter(Boolean).join(' '), weight: numberOr(n, 1) }));
  }

  /** Which of the lists it sets off. Below 0 for none. */
  function listFor(event: StageEvent): number {
    const { trig, trigDef } = three();
    const { openers, word, trigSub } = values;
    // A card without triggers per list gets one made of its plain fields, so the answer is then 0
    // or -1. Undefined gifts let every gift through, an empty list none.
    const triggers = asList(trig ?? trigDef ?? [{ gifts: openers, comment: true, word, sub: trigSub }]).map(asRecord);
    return triggers.findIndex(({ on, gifts, comment, word: wanted, sub }) => {
      if (on === false) return false;
      if (event.is === 'gift') return gifts === undefined || asList(gifts).includes(event.name);
      if (event.is === 'comment') return Boolean(comment && wanted) && event.text.startsWith(String(wanted));
      return event.is === 'subscribe' && Boolean(sub);
    });
  }

  function show() {
    title.textContent = opened().name;
    const rows = prizes();
    const sum = rows.reduce((all, { weight }) => all + weight, 0);
    list.replaceChildren();
    for (const { text, weight } of rows) make(list, 'prize', text).style.flexGrow = String(1 + (3 * weight) / sum);
  }

  function run() {
    const next = waiting.shift();
    isRunning = next !== undefined;
    shown = next?.tpl;
    show();
    if (!next) return;
    const { who, place } = next;
    const chances = prizes();
    let left = Math.random() * chances.reduce((sum, { weight }) => sum + weight, 0);
    // With BAG the weights 4, 3, 2, 1 add up to 10. A random 0.75 gives 7.5, which falls to 3.5,
    // 0.5 and then -1.5, so place 2 is drawn.
    const own = chances.findIndex(({ weight }) => {
      left -= weight;
      return left < 0;
    });
    const hit = place ?? own;
    result.textContent = '';
    // Two rounds and then on to the hit. With 6 rows and hit 2 there are 14 steps: the light
    // starts at row 0 and stands on row 2 when steps is 0. Adding nine lengths keeps the remainder
    // from going negative.
    let steps = chances.length * 2 + hit;
    timer = window.setInterval(() => {
      // The rows are read at each tick, since look may have rebuilt them meanwhile.
      for (const [index, row] of [...list.children].entries()) {
        row.classList.toggle('lit', index === (hit - steps + chances.length * 9) % chances.length);
      }
      if (steps-- > 0) return;
      clearInterval(timer);
      result.textContent = `${values.names === false || !who ? '' : `${who}：`}${chances[hit]?.text}`;
      timer = window.setTimeout(run, SHOWN_MS);
    }, 90);
  }

  return {
    look(news) {
      values = news;
      stage.style.setProperty('--size', String(values.size ?? 1));
      show();
    },
    take(event) {
      const next = event.is === 'drawn' ? event : { who: event.who, tpl: listFor(event) };
      if (next.tpl < 0) return;
      const times = event.is === 'gift' || event.is === 'subscribe' ? event.count : 1;
      // A gift sent five times waits as five draws. Beyond the limit the newest are dropped.
      waiting = [...waiting, ...Array<Draw>(times).fill(next)].slice(0, MOST_WAITING);
      if (!isRunning) run();
    },
    clear() {
      // Timeouts and intervals share their ids in browsers, so this stops the lights as well as
      // the pause.
      clearTimeout(timer);
      waiting = [];
      result.textContent = '';
      run();
    },
  };
};
