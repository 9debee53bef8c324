/*
 * Gives the phone page its state and passes its button presses on to the program. What the program
 * tells on its socket is kept in memory, so it starts empty with each start of the site; rules and
 * sets are read from the stored data when asked for. A press looks up the program anew, as its
 * socket changes when it reconnects.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Site } from '../../site.ts';
import { isProgram, orderProgram, programOn } from '../program.ts';

const LINES = 8;

/** The member site on the streamer's phone, at "/phone": its buttons reach the program while the streamer plays. */
export function mountPhone({ app, realtime, data }: Site): void {
  let isLive = false;
  let numbers = { win: 0, goal: 0 };
  const lines: string[] = [];
  const program = () => programOn(realtime);

  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) return;
    socket.on('broadcaster:state', ({ broadcasting }) => {
      isLive = broadcasting;
    });
    socket.on('overlay:update', ({ metrics, settings }) => {
      // A goal of null means that the program counts none of its own, so the one from the settings
      // is shown.
      numbers = { win: metrics.winCurrent, goal: metrics.goalCurrent ?? settings.winGoal };
    });
    socket.on('app:log', ({ msg }) => {
      // The newest line comes first. Math.min matters because a larger length would stretch a
      // short list with holes: 9 lines are cut to 8, while 3 stay 3.
      lines.unshift(msg);
      lines.length = Math.min(lines.length, LINES);
    });
  });

  app.get('/phone', (_request, response) => {
    response.type('html').send(readFileSync(join(import.meta.dirname, 'phone.html'), 'utf8'));
  });
  app.get('/phone/state', (_request, response) => {
    const rules = data.rows('actions').map(({ id, name, set_id }) => ({ id, name, set_id }));
    const isConnected = program() !== undefined;
    response.json({
      isConnected,
      isLive,
      numbers,
      lines,
      rules,
      sets: data.rows('sets').map(({ id, name }) => ({ id, name })),
    });
  });

  /** Answers with what the phone shows: nothing when it has worked. */
  app.post('/phone/press', async ({ body: { event, payload } }, response) => {
    const say = (message: string) => response.json({ message });
    const socket = program();
    if (!socket) {
      say('PCアプリがつながっていません');
    } else if (event === 'app:stop-tiktok') {
      // This one isn't answered.
      socket.emit(event);
      // Going through orderProgram would wait out its time limit and report a failure, so the
      // reply rests on the last known live state.
      say(isLive ? '' : 'いまはライブにつながっていません');
    } else {
      // A failed order comes back with a message from orderProgram; a success without one gives
      // the empty text.
      const answer = await orderProgram(realtime, event, payload);
      say(answer?.message ?? '');
    }
  });
}
