import type { Response } from 'express';
import { normalizeSetSettings } from '../../../src/rules/overlay/overlay-settings.ts';
import { numberOr } from '../../../src/rules/values.ts';
import type { Site } from '../../site.ts';
import { isForGuest } from '../data/asking.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { isProgram, orderProgram, type ProgramAnswer } from '../program.ts';

const AWAY = { ok: false, error: 'not connected' };

/** What the site's editor has the program do: a rule's trial run, and corrections of what the stream counts. */
export function mountProgramOrders({ app, realtime, data }: Site): void {
  /** Null also for a guest, who has no program. */
  const order = async (event: string, payload: object) =>
    isForGuest() ? null : orderProgram(realtime, event, payload);
  const tell = (response: Response, answer: ProgramAnswer | null, whileAway: object = AWAY) => {
    if (answer?.ok) response.json({ ok: true });
    else response.status(409).json(answer ? { ...answer, error: answer.reason ?? 'failed' } : whileAway);
  };

  app.post('/api/web/actions/:id/exec', async ({ params }, response) => {
    tell(response, await order('action:exec', { actionId: params.id }));
  });
  app.post('/api/web/live-metrics/reset', async ({ body }, response) => {
    const answer = await order('app:reset-metrics', { kind: body.kind });
    tell(response, answer, { ...AWAY, message: 'PCアプリがつながっている間だけ0に戻せます' });
  });

  const guests = createCounters(data);
  const streamers = createCounters(data);
  /** The program hears of it as soon as it is back. */
  const missed: [event: string, payload: object][] = [];
  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) return;
    socket.on('overlay:update', (shown) => {
      streamers.follow(shown);
      for (const [event, payload] of missed.splice(0)) socket.emit(event, payload);
    });
  });
  for (const [path, event] of [
    ['adjust', 'app:adjust-counter'],
    ['reset', 'app:reset-counters'],
  ] as const) {
    app.post(`/api/web/counters/${path}`, async ({ body }, response) => {
      const answer = await order(event, body);
      if (answer) return tell(response, answer);
      if (!isForGuest()) missed.push([event, body]);
      response.json({ ok: true, ...(isForGuest() ? guests : streamers).correct(body) });
    });
  }
}

/** Wins and goal while no program counts them. */
function createCounters(data: StreamerData) {
  let win = 0;
  /** Beyond that of the set's looks. */
  let goal = 0;

  function goalOfLooks(): number {
    const { id } = data.account('open_set');
    const looks = data.rows('overlay_settings').find(({ set_id }) => set_id === id);
    return normalizeSetSettings(looks?.settings).winGoal;
  }

  return {
    follow({ metrics, settings }: { metrics: Record<string, number | null>; settings: { winGoal: number } }) {
      win = metrics.winCurrent ?? 0;
      goal = (metrics.goalCurrent ?? settings.winGoal) - settings.winGoal;
    },
    /** Without a delta it is a reset. */
    correct({ kind, delta }: { kind?: string; delta?: number }) {
      const corrected = (number: number) => (delta === undefined ? 0 : number + numberOr(delta, 0));
      if (kind !== 'goal') win = corrected(win);
      if (kind !== 'win') goal = corrected(goal);
      return { shown: { win, goal: goalOfLooks() + goal }, counters: { win, goal } };
    },
  };
}
