import type { CardValues } from '../../../../src/rules/overlay/card-definition.ts';
import { asList, asRecord, numberOr } from '../../../../src/rules/values.ts';
import { type CreateDrawing, make, type StageEvent } from '../stage.ts';

interface Prize {
  text: string;
  weight: number;
}

const DICE = Array.from({ length: 6 }, (_, index) => ({ text: `${index + 1}の目`, weight: 1 }));
const BAG = ['もち', 'だるま', '金の鯛', 'たわし'].map((text, index) => ({ text, weight: 4 - index }));
const SHOWN_MS = 4000;

/** Lights run over a list and stop by the weights that were set. */
export const draw: CreateDrawing = (stage, kind) => {
  const title = make(stage, 'title');
  const list = make(stage, 'prizes');
  const result = make(stage, 'result');
  let values: CardValues = {};
  let waiting: string[] = [];
  let isRunning = false;

  /** The wheel and the gacha have three lists. The one that is open in the editor is shown. */
  const opened = () => {
    const { active, sets, names, trig, trigDef } = asRecord(values.wheel ?? values.gacha);
    const index = numberOr(active, 0);
    const trigger = asRecord(asList(trig ?? trigDef)[index]);
    return { name: String(asList(names)[index] ?? ''), items: asList(asList(sets)[index]), trigger };
  };

  function prizes(): Prize[] {
    const items = values.wheel || values.gacha ? opened().items : asList(values.list ?? values.prizes);
    if (items.length === 0) return kind === 'kit-chinchiro' ? DICE : BAG;
    return items
      .map(asRecord)
      .map(({ t, p, n }) => ({ text: [t, p].filter(Boolean).join(' '), weight: numberOr(n, 1) }));
  }

  function isWanted(event: StageEvent): boolean {
    const { trigger } = opened();
    const gifts = asList(values.openers ?? trigger.gifts);
    if (event.is === 'gift') return trigger.on !== false && (gifts.length === 0 || gifts.includes(event.name));
    if (event.is === 'comment') {
      const word = String((trigger.comment && trigger.word) || values.word || '');
      return word !== '' && event.text.startsWith(word);
    }
    return event.is === 'subscribe' && Boolean(trigger.sub ?? values.trigSub);
  }

  function run() {
    const who = waiting.shift();
    isRunning = who !== undefined;
    if (who === undefined) return;
    const chances = prizes();
    let left = Math.random() * chances.reduce((sum, { weight }) => sum + weight, 0);
    const hit = chances.findIndex(({ weight }) => {
      left -= weight;
      return left < 0;
    });
    result.textContent = '';
    let steps = chances.length * 2 + hit;
    const light = setInterval(() => {
      for (const [index, row] of [...list.children].entries()) {
        row.classList.toggle('lit', index === (hit - steps + chances.length * 9) % chances.length);
      }
      if (steps-- > 0) return;
      clearInterval(light);
      result.textContent = `${values.names === false ? '' : `${who}：`}${chances[hit]?.text}`;
      setTimeout(run, SHOWN_MS);
    }, 90);
  }

  return {
    look(news) {
      values = news;
      stage.style.setProperty('--size', String(values.size ?? 1));
      title.textContent = opened().name;
      const rows = prizes();
      const sum = rows.reduce((all, { weight }) => all + weight, 0);
      list.replaceChildren();
      for (const { text, weight } of rows) make(list, 'prize', text).style.flexGrow = String(1 + (3 * weight) / sum);
    },
    take(event) {
      if (!isWanted(event)) return;
      waiting = [...waiting, event.who].slice(-20);
      if (!isRunning) run();
    },
  };
};
