import { connect } from 'node:net';

/**
 * The game server's remote console. Each packet is a length, an id, a type and a text that ends in two zero bytes,
 * all numbers little-endian. The server takes one read as one packet, so nothing is ever sent before the answer to
 * the packet before it has come.
 */
export interface RconConnection {
  /** False once the server or a missing answer has ended it. */
  readonly open: boolean;
  /** Gives the whole reply. Without one in time the connection is over: a late reply would answer the next command. */
  run(command: string): Promise<string>;
  close(): void;
}

const RCON_PORT = 25575;
/** The server ends the connection when a command is longer. */
const LONGEST_COMMAND = 1446;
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
/** What the length counts besides the text. */
const FRAME = 10;
/** A length above this is another program's talk. */
const LARGEST_PACKET = 65_536;

/** One packet that waits for its answer. */
interface Question {
  id: number;
  answered(text: Buffer): void;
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

  function ask(type: number, text: string): Promise<Buffer> {
    return new Promise((answered, failed) => {
      const id = ++lastId;
      question = { id, answered, failed };
      socket.write(packet(id, type, text));
    });
  }

  function takeAnswer(id: number, text: Buffer) {
    // The id of a refused login is -1.
    if (!question || (id !== question.id && id !== -1)) return;
    const { answered, failed } = question;
    question = null;
    if (id === -1) failed(new Error('Authentication failed'));
    else answered(text);
  }

  /** Fails with the reason that `socket.destroy` got when the time is over. */
  async function within<T>(limitMs: number, reason: string, work: Promise<T>): Promise<T> {
    const timer = setTimeout(() => socket.destroy(connectionError('ETIMEDOUT', reason)), limitMs);
    try {
      return await work;
    } finally {
      clearTimeout(timer);
    }
  }

  async function wholeReply(command: string): Promise<string> {
    const pieces: Buffer[] = [];
    let reply = ask(COMMAND, command);
    ...
  }
}
