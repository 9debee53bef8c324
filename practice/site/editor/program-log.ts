import type { Express } from 'express';
import type { Server } from 'socket.io';
import { isForGuest } from '../data/asking.ts';
import { isProgram, programOn } from '../program.ts';

const MOST_LINES = 300;

/** What the program has done, as it tells the site. */
export function mountProgramLog(app: Express, realtime: Server): void {
  const lines: { id: number; msg: string; at: string }[] = [];
  let lastId = 0;
  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) return;
    socket.on('app:log', ({ msg }) => {
      lines.push({ id: ++lastId, msg, at: new Date().toISOString() });
      lines.splice(0, lines.length - MOST_LINES);
    });
  });
  app.get('/api/web/app-log', ({ query }, response) => {
    if (isForGuest()) return void response.json({ appConnected: false, lines: [], lastId: 0 });
    const fresh = lines.filter(({ id }) => id > Number(query.since ?? 0)).map(({ msg, at }) => ({ msg, at }));
    response.json({ appConnected: programOn(realtime) !== undefined, lines: fresh, lastId });
  });
}
