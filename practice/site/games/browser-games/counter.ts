import type { Express } from 'express';
import type { Server, Socket } from 'socket.io';
import { renderSVG } from 'uqr';
import type { CounterNumber } from '../../../../src/rules/editor/browser-games.ts';
import { numberOr } from '../../../../src/rules/values.ts';
import { siteOf } from '../../answers.ts';
import type { StreamerData } from '../../data/streamer-data.ts';
import { TOKEN } from '../../overlays/overlay-pages.ts';
import { settingsOf, settingValue } from './stored.ts';

export const COUNTER = 'counter';

interface Counter {
  /** Tells its screens the number of the set in use. */
  tell(): void;
  countGift(pick: string, amount: number): void;
  /** A screen, or a phone with the large button. */
  follow(page: Socket): void;
}

/** The counter game's numbers: each set has one. */
export function mountCounter(app: Express, realtime: Server, data: StreamerData, setInUse: () => unknown): Counter {
  const nameOf = (set: unknown) => String(data.rows('sets').find(({ id }) => String(id) === String(set))?.name ?? '');
  const settingOf = (set: unknown, key: string) =>
    numberOr(settingValue(settingsOf(data, COUNTER, set, true), COUNTER, key), 1);

  function numberOf(set: unknown): CounterNumber {
    const start = settingOf(set, 'start');
    return {
      value: numberOr(data.account('counter')[String(set)], start),
      start,
      setId: String(set),
      setName: nameOf(set),
      usingSetId: setInUse() ? String(setInUse()) : '',
      usingSetName: nameOf(setInUse()),
      screens: realtime.sockets.adapter.rooms.get(`game:${COUNTER}`)?.size ?? 0,
    };
  }
  function change(set: unknown, value: number) {
    data.saveAccount('counter', { ...data.account('counter'), [String(set)]: Math.max(0, value) });
    data.keep();
    counter.tell();
  }
  /** The set in use, where there is one. */
  const targetOf = ({ target, setId }: Readonly<Record<string, unknown>>) =>
    (target === 'using' && setInUse()) || setId;

  app.get('/api/web/counter', ({ query }, response) => {
    response.json(numberOf(targetOf(query)));
  });
  app.post('/api/web/counter', ({ body }, response) => {
    const set = targetOf(body);
    const { value, start } = numberOf(set);
    const wanted = { add: value + Number(body.n), set: Number(body.n), reset: start }[String(body.op)];
    if (wanted === undefined || Number.isNaN(wanted)) return response.status(400).json({ error: 'bad op' });
    change(set, wanted);
    response.json(numberOf(set));
  });
  app.get('/api/web/counter/press-qr.svg', (request, response) => {
    const address = `${siteOf(request)}/counter/press.html?token=${TOKEN}`;
    response.type('svg').send(renderSVG(address));
  });

  const counter: Counter = {
    tell() {
      realtime.to(`game:${COUNTER}`).emit('counter:number', numberOf(setInUse()));
    },
    countGift(pick, amount) {
      const way = pick === 'minus' ? -1 : 1;
      change(setInUse(), numberOf(setInUse()).value + way * amount * settingOf(setInUse(), 'size'));
    },
    follow(page) {
      page.emit('counter:number', numberOf(setInUse()));
      page.on('counter:press', () => change(setInUse(), numberOf(setInUse()).value - 1));
    },
  };
  return counter;
}
