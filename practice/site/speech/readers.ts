/*
 * Passes on what the program's socket reports from a live to the tabs in the readers room, and
 * settles which tab reads it. Each comment, gift, follow or join goes to the whole room as
 * reader:event, and reader:turn tells each tab whether the reading is its job. The turn is settled
 * anew when a tab joins, a socket leaves or the broadcasting state changes.
 */
import type { Express } from 'express';
import type { Server } from 'socket.io';
import type { TtsKind } from '../../../src/rules/speech/tts-records.ts';
import { isProgram, programOn } from '../program.ts';

/** The newest tab reads. While the program is live, it reads by itself. */
export function mountReaders(app: Express, realtime: Server): void {
  let isProgramLive = false;
  const readers = () => realtime.to('readers');
  const read = (kind: TtsKind, event: object) => readers().emit('reader:event', { kind, event });

  function tellWhoReads() {
    const tabs = [...realtime.sockets.sockets.values()].filter(({ rooms }) => rooms.has('readers'));
    // Sockets sit in a Map in the order they came, so the last one in the room has the turn. While
    // the program is live, isHere is false for all tabs.
    for (const tab of tabs) tab.emit('reader:turn', { isProgramLive, isHere: !isProgramLive && tab === tabs.at(-1) });
  }

  realtime.on('connection', (socket) => {
    if (isProgram(socket)) {
      socket.on('broadcaster:state', ({ broadcasting }) => {
        isProgramLive = broadcasting;
        tellWhoReads();
      });
      socket.on('comment:received', (event) => read('comment', event));
      socket.on('gift:received', (event) => read('gift', event));
      socket.on('live:follow', (event) => read('follow', event));
      socket.on('viewer:activity', ({ kind, ...event }) => kind === 'join' && read('join', event));
    }
    socket.on('reader', () => {
      void socket.join('readers');
      tellWhoReads();
    });
    socket.on('disconnect', () => {
      // A program can go without reporting that it stopped. This can turn the flag off, but not
      // on.
      isProgramLive &&= programOn(realtime) !== undefined;
      tellWhoReads();
    });
  });

  app.post('/api/web/tts/stop', (_request, response) => {
    readers().emit('reader:stop');
    response.json({ success: true });
  });
}
