/*
 * Adds up events in the map found and redraws the whole ranking from it after each change. Which
 * events count, what they are keyed by and how many rows are shown depend on kind. An auction also
 * has an end time in ends: act sets it, take refuses gifts after it, and a timer redraws the
 * countdown each second.
 */
import type { CardValues } from '../../../../src/rules/overlay/card-definition.ts';
import { type CreateDrawing, make, makePicture, type StageEvent } from '../stage.ts';

interface Person {
  who: string;
  face: string;
  coins: number;
  picture: string;
}

/** Who gave what, the most first. For a gallery, what was given. */
export const people: CreateDrawing = (stage, kind) => {
  const title = make(stage, 'title');
  const list = make(stage, `people people-${kind}`);
  const note = make(stage, 'note');
  const found = new Map<string, Person>();
  let values: CardValues = {};
  let ends = 0;

  function show() {
    title.textContent = String(values.title ?? '');
    note.textContent = ends
      ? `あと ${Math.max(0, Math.ceil((ends - Date.now()) / 1000))} 秒`
      : String(values.rule ?? '');
    // The card's own count goes first, then 3 for the podium, 1 for the top gift and 40 for the
    // rest. Equal coins keep the order in which they were first found.
    const most = Number(values.count ?? { 'kit-coin-podium': 3, 'kit-top-gift': 1 }[kind] ?? 40);
    const ranked = [...found.values()].sort((a, b) => b.coins - a.coins).slice(0, most);
    list.replaceChildren();
    for (const [index, { who, face, coins, picture }] of ranked.entries()) {
      const row = make(list, 'person');
      makePicture(row, 'face', kind === 'gallery' ? picture : face);
      if (kind === 'gallery') continue;
      if (index === 0 && values.crown) makePicture(row, 'crown', String(values.crown));
      make(row, 'who', who);
      if (kind === 'kit-top-gift') makePicture(row, 'face', picture);
      if (coins > 0) make(row, 'coins', coins.toLocaleString());
    }
  }

  setInterval(() => {
    if (ends) show();
  }, 1000);

  return {
    look(news) {
      values = news;
      list.style.setProperty('--columns', String(values.columns ?? 7));
      list.style.background = String(values.ground ?? '');
      show();
    },
    take(event: StageEvent) {
      const isBidding = kind !== 'kit-auction' || ends > Date.now();
      const counts = event.is === 'gift' || (event.is === 'comment' && kind === 'attendance');
      if (!counts || !isBidding) return;
      const picture = event.is === 'gift' ? event.picture : '';
      const coins = event.is === 'gift' ? event.coins * event.count : 0;
      // A gallery has one entry for each picture, whoever sent it; the others have one for each
      // sender.
      const key = kind === 'gallery' ? picture : event.who;
      const before = found.get(key)?.coins ?? 0;
      // The top gift is one gift, not what they add up to.
      found.set(key, { ...event, picture, coins: kind === 'kit-top-gift' ? Math.max(before, coins) : before + coins });
      show();
    },
    clear() {
      found.clear();
      show();
    },
    act(key) {
      if (key === 'start') found.clear();
      // A start empties the list and opens the bidding. Any other key ends it now, and since ends
      // is then not 0, the note stays at 0 seconds instead of going back to the rule.
      ends = key === 'start' ? Date.now() + Number(values.seconds) * 1000 : Date.now();
      show();
    },
  };
};
