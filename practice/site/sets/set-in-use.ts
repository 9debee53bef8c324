import type { Server } from 'socket.io';
import { numberOr } from '../../../src/rules/values.ts';
import { isForGuest } from '../data/asking.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { isProgram } from '../program.ts';
import { ruleOf } from './rules.ts';

interface SetInUse {
  /** Games that run in a browser follow whatever was opened last, at the program or here. */
  ofGames(): unknown;
  /** What the program runs itself stays with the set of its live. */
  shown(): unknown;
}

export function followSetInUse(realtime: Server, data: StreamerData): SetInUse {
  const program = { set: null as unknown, chosenAt: 0 };
  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) return;
    socket.on('overlay:update', ({ siteSetId, siteSetAt }) => {
      Object.assign(program, { set: siteSetId, chosenAt: numberOr(siteSetAt, 0) });
    });
  });

  const ofGames = () => {
    const { id, at } = data.account('open_set');
    if (isForGuest()) return id;
    const isThere = data.rows('sets').some((set) => set.id === id);
    return isThere && numberOr(at, 0) > program.chosenAt ? id : program.set;
  };
  const hasGame = (set: unknown) =>
    data
      .rows('actions')
      .some((row) => String(row.set_id) === String(set) && ruleOf(row).steps?.some((step) => step?.type === 'webgame'));
  return { ofGames, shown: () => (hasGame(ofGames()) ? ofGames() : program.set) };
}
