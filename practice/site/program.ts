import type { Server, Socket } from 'socket.io';

const ANSWER_LIMIT_MS = 3000;

/** Pages are on the realtime line too. */
export function isProgram({ handshake }: Pick<Socket, 'handshake'>): boolean {
  return handshake.auth.role === 'app';
}

/** The streamer's program, while it is there. After a lost line, its former one may hang on for a while. */
export function programOn(realtime: Server): Socket | undefined {
  return [...realtime.sockets.sockets.values()].findLast(isProgram);
}

/** What the program says to an order. `message`: what the streamer reads when it wasn't carried out. */
export interface ProgramAnswer {
  ok: boolean;
  reason?: string;
  message?: string;
}

/** Null while the program is away. */
export async function orderProgram(realtime: Server, event: string, payload: object): Promise<ProgramAnswer | null> {
  const program = programOn(realtime);
  if (!program) return null;
  const answer: ProgramAnswer = await program
    .timeout(ANSWER_LIMIT_MS)
    .emitWithAck(event, payload)
    .catch(() => ({ ok: false, message: 'PCアプリから返事がありません' }));
  return answer.ok ? answer : { message: 'PCアプリではできませんでした', ...answer };
}
