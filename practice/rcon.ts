/**
 * The remote console of a game server, with the habits of the real one: it takes whatever one read brings as one
 * packet, ends the connection when that isn't so or when a command is too long, and cuts long replies into pieces.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type Socket } from 'node:net';

export interface PracticeRcon {
  host: string;
  password: string;
  /** Every command that came in, oldest first. */
  commands: string[];
  /** Who `list` says is online. */
  players: string[];
  /** Takes connections, logins and commands, and answers nothing. */
  silent: boolean;
  /** Turns every login away. */
  refusing: boolean;
  /** The open connections. */
  connections: Set<Socket>;
  /** Ends every open connection; new ones are welcome. */
  cutOff(): void;
  /** From now on nobody listens. */
  close(): Promise<void>;
}

export interface PracticeRconOptions {
  /** Default: an address of its own, for the port is always the same and tests run side by side. */
  host?: string;
  password?: string;
  players?: string[];
  /** What their team puts before their names. */
  teamMark?: string;
  /** The game's reply to anything but `list`; null is silence. Default: the empty reply of most commands. */
  answer?: (command: string) => string | null;
  /** Takes what the game server says of its console: who comes and goes, and the commands. */
  print?: (line: string) => void;
}

const PORT = 25575;
/** As many connections as a Java server lets wait to be taken. */
const BACKLOG = 50;
const LARGEST_READ = 1460;
const PIECE = 4096;

const REPLY = 0;
const COMMAND = 2;
const LOGIN = 3;

export async function startPracticeRcon(options: PracticeRconOptions = {}): Promise<PracticeRcon> {
  const {
    host = ownAddress(),
    password = 'practice-rcon',
    players = [],
    teamMark = '',
    answer = () => '',
    print = () => {},
  } = options;
  const connections = new Set<Socket>();
  const server = createServer({ noDelay: true }, serve);

  const rcon: PracticeRcon = {
    host,
    password,
    commands: [],
    players,
    silent: false,
    refusing: false,
    connections,
    cutOff() {
      for (const socket of connections) socket.destroy();
    },
    async close() {
      const closed = new Promise((resolve) => server.close(resolve));
      rcon.cutOff();
      await closed;
    },
  };

  /** Where ids are asked for, the names stand bare. */
  function answerList(command: string): string | null {
    const [asked, withIds] = /^(?:minecraft:)?list( uuids)?$/.exec(command) ?? [];
    if (!asked) return null;
    const names = players.map((name) => (withIds ? `${name} (${randomUUID()})` : `${teamMark}${name}`));
    return `There are ${players.length} of a max of 20 players online: ${names.join(', ')}`;
  }

  function serve(socket: Socket) {
    let loggedIn = false;
    connections.add(socket);
    print(`Thread RCON Client /${socket.remoteAddress} started`);
    socket.once('close', () => {
      connections.delete(socket);
      print(`Thread RCON Client /${host} shutting down`);
    });
    socket.on('error', () => {}); // The other side may break off at any time.

    socket.on('data', (read) => {
      if (read.length < 14 || read.length > LARGEST_READ || read.readInt32LE(0) !== read.length - 4) {
        socket.destroy();
        return;
      }
      const id = read.readInt32LE(4);
      const type = read.readInt32LE(8);
      const text = read.toString('utf8', 12, read.length - 2);

      if (type === LOGIN) {
        loggedIn = text === password && !rcon.refusing;
        if (!rcon.silent) socket.write(packet(loggedIn ? id : -1, COMMAND, ''));
      } else if (type !== COMMAND) {
        if (!rcon.silent) socket.write(packet(id, REPLY, `Unknown request ${type.toString(16)}`));
      } else if (!loggedIn) {
        socket.write(packet(-1, COMMAND, ''));
      } else {
        rcon.commands.push(text);
        // What is said to players stands in their chat alone.
        if (!text.startsWith('tellraw ')) print(`🎮 ${asRead(text)}`);
        const reply = answerList(text) ?? answer(text);
        if (reply === null || rcon.silent) return;
        let sent = 0;
        do {
          socket.write(packet(id, REPLY, reply.slice(sent, sent + PIECE)));
          sent += PIECE;
        } while (sent < reply.length);
      }
    });
  }

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen({ host, port: PORT, backlog: BACKLOG }, resolve);
  });
  return rcon;
}

function packet(id: number, type: number, text: string): Buffer {
  const body = Buffer.from(text);
  const bytes = Buffer.alloc(body.length + 14);
  bytes.writeInt32LE(body.length + 10, 0);
  bytes.writeInt32LE(id, 4);
  bytes.writeInt32LE(type, 8);
  body.copy(bytes, 12);
  return bytes;
}

/** A title as the players read it, without the JSON around it. */
function asRead(command: string): string {
  const [, order, json] = /^(title [^[{]*)(.*"text".*)$/.exec(command) ?? [];
  if (!order || !json) return command;
  return order + Array.from(json.matchAll(/"text":"((?:[^"\\]|\\.)*)"/g), ([, text]) => text).join('');
}

/** One that no other test has, for what always listens on the same ports. */
export function ownAddress(): string {
  const part = () => 1 + Math.floor(Math.random() * 254);
  return `127.${part()}.${part()}.${part()}`;
}
