import { connect } from 'node:net';

/**
 * The game server's remote console. Each packet is a length, an id, a type and a text that ends in two zero bytes,
 * all numbers little-endian. The server takes one read as one packet, so nothing is ever sent before the answer to
 * the packet before it has come.
 */
export interface RconConnection {
  /** False once the server or a missing answer has ended it. */
  readonly open: boolean;
  /**
   * Gives the whole reply. Without one in time it fails with `NoReply` and the connection is over: a late reply would
   * answer the next command.
   */
  run(command: string): Promise<string>;
  close(): void;
}

/** The game has the command and is busy. It may still run it. */
export class NoReply extends Error {}

const RCON_PORT = 25575;
/** In bytes. The server ends the connection when a command is longer. */
export const LONGEST_COMMAND = 1446;
/** For connecting and logging in together. */
export const LOGIN_LIMIT_MS = 5000;
const REPLY_LIMIT_MS = 10_000;

const COMMAND = 2;
const LOGIN = 3;
/** No such request exists: the server says so, and thereby that the reply before it is complete. */
const NOTHING = 200;

/** A reply comes in pieces of so many characters. */
const FULL_PIECE = 4096;
const HEAD = 12;
/** What the length counts besides the text: id, type and the two zero bytes. */
const FRAME = 10;
/** A length above this is another program's talk. */
const LARGEST_PACKET = 65_536;

/** The one packet that waits for its answer. */
interface Question {
  id: number;
  pieces: Buffer[];
  /** The id of the packet whose answer follows the last piece; 0 while one piece may be all. */
  endId: number;
  answered(reply: string): void;
  failed(error: Error): void;
}

/** Connects and logs in. */
export async function openRconConnection(host: string, password: string): Promise<RconConnection> {
  // Looking the name up costs every connection time; on Windows it also leads to ::1 first, where nobody may listen.
  const socket = connect({ host: host === 'localhost' ? '127.0.0.1' : host, port: RCON_PORT, noDelay: true });
  let received: Buffer = Buffer.alloc(0);
  let question: Question | null = null;
  let lastId = 0;
  let problem: Error | null = null;

  socket.on('data', (bytes) => {
    received = received.length > 0 ? Buffer.concat([received, bytes]) : bytes;
    while (received.length >= HEAD) {
      const length = received.readInt32LE(0);
      if (length < FRAME || length > LARGEST_PACKET) {
        socket.destroy(connectionError('EPROTO', 'Minecraftサーバーの返事ではありません'));
        return;
      }
      if (received.length < length + 4) return;
      takePacket(received.readInt32LE(4), received.subarray(HEAD, length + 2));
      received = received.subarray(length + 4);
    }
  });
  socket.on('error', (error) => {
    problem = error;
    // Whoever waits for an answer reports it; between two commands nobody does.
    if (!question) console.error('[rcon error]', error.stack ?? error.message);
  });
  socket.on('close', () => question?.failed(problem ?? connectionError('ECONNRESET', '接続が切れました')));

  function takePacket(id: number, text: Buffer) {
    if (!question) return;
    if (id === -1) {
      question.failed(new Error('Authentication failed'));
    } else if (id === question.id) {
      question.pieces.push(text);
      if (question.endId) return;
      if (text.length >= FULL_PIECE) {
        question.endId = ++lastId;
        send(question.endId, NOTHING, '');
      } else {
        question.answered(text.toString());
      }
    } else if (id === question.endId) {
      question.answered(Buffer.concat(question.pieces).toString());
    }
  }

  function send(id: number, type: number, text: string) {
    const body = Buffer.from(text);
    const packet = Buffer.alloc(body.length + FRAME + 4);
    packet.writeInt32LE(body.length + FRAME, 0);
    packet.writeInt32LE(id, 4);
    packet.writeInt32LE(type, 8);
    body.copy(packet, HEAD);
    socket.write(packet);
  }

  async function ask(type: number, text: string, limitMs: number): Promise<string> {
    const timer = setTimeout(() => {
      const message = `${limitMs / 1000}秒以内に返事がありませんでした`;
      socket.destroy(type === COMMAND ? new NoReply(message) : connectionError('ETIMEDOUT', message));
    }, limitMs);
    try {
      return await new Promise<string>((answered, failed) => {
        question = { id: ++lastId, pieces: [], endId: 0, answered, failed };
        send(question.id, type, text);
      });
    } finally {
      clearTimeout(timer);
      question = null;
    }
  }

  try {
    await ask(LOGIN, password, LOGIN_LIMIT_MS);
  } catch (error) {
    socket.destroy();
    throw error;
  }
  return {
    get open() {
      return socket.readyState === 'open';
    },
    async run(command) {
      if (Buffer.byteLength(command) > LONGEST_COMMAND) {
        throw new Error(`コマンドが長すぎます（${LONGEST_COMMAND}バイトまで）`);
      }
      return ask(COMMAND, command, REPLY_LIMIT_MS);
    },
    close: () => socket.destroy(),
  };
}

function connectionError(code: string, message: string): Error {
  return Object.assign(new Error(message), { code });
}
