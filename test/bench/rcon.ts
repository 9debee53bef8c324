import { once } from 'node:events';
import { connect } from 'node:net';
import { type PracticeRcon, startPracticeRcon } from '../../practice/rcon.ts';
import { createRcon } from '../../src/server/minecraft/console/rcon.ts';
import type { Services } from '../../src/server/services.ts';
import { type Figure, inTurn } from './figure.ts';

const COMMANDS = 1000;
const COMMAND = 'asplayer Alice summon tnt ~ ~ ~';

/** An action's command: each has a connection and a login of its own. */
export async function measureRcon(): Promise<Figure[]> {
  const game = await startPracticeRcon();
  const { host: RCON_HOST, password: RCON_PASSWORD } = game;
  const services = {
    config: { RCON_HOST, RCON_PASSWORD },
    log: { addSecret() {} },
    emitters: { emitLog() {} },
  } as unknown as Services;
  const rcon = createRcon(services);

  const costs = await inTurn(
    COMMANDS,
    () => microseconds(() => rcon.sendViaRcon([COMMAND], 1, 0, 'me')),
    () => microseconds(() => bareCommand(game)),
  );
  await game.close();
  return [{ name: 'Command to the game, connect and login included', unit: 'µs', ...costs, aim: 1.3 }];
}

export async function bareCommand({ host, password }: Pick<PracticeRcon, 'host' | 'password'>) {
  const socket = connect({ host, port: 25575, noDelay: true });
  socket.write(packet(3, password));
  await once(socket, 'data');
  socket.write(packet(2, COMMAND));
  await once(socket, 'data');
  socket.destroy();
}

function packet(type: number, text: string): Buffer {
  const bytes = Buffer.alloc(text.length + 14);
  bytes.writeInt32LE(text.length + 10, 0);
  bytes.writeInt32LE(1, 4);
  bytes.writeInt32LE(type, 8);
  bytes.write(text, 12);
  return bytes;
}

async function microseconds(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return (performance.now() - began) * 1000;
}
