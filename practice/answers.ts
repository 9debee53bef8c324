import { extname } from 'node:path';
import type { RequestHandler, Response } from 'express';

export type Answer =
  /** Without a body when none is given. `file`: of the type that the path's ending says. */
  | { status: number; json?: unknown; html?: string; file?: string }
  /** The usual answer, but late. */
  | { lateMs: number }
  /** The usual answer, which takes so long to arrive: by then it may be old. */
  | { onItsWayMs: number }
  | { arrives: Promise<unknown> }
  | 'never'
  /** Does what was asked, and the answer gets lost. */
  | 'lost'
  /** The connection breaks off in the middle of the JSON. */
  | 'cut';

/** A stand-in whose answers a test can change. */
export interface ToldAnswers {
  /**
   * From now on the path, or "DELETE /path" alone, answers like this; `null` brings its usual answer back. "*" stands for
   * all that isn't told otherwise.
   */
  answer(path: string, how: Answer | null): void;
}

/** `answerAsTold` stands before what answers as usual. */
export function createAnswers(): ToldAnswers & { answerAsTold: RequestHandler } {
  const answers = new Map<string, Answer>();
  return {
    answer(path, how) {
      if (how) answers.set(path, how);
      else answers.delete(path);
    },
    answerAsTold({ method, path }, response, next) {
      const how = answers.get(`${method} ${path}`) ?? answers.get(path) ?? answers.get('*');
      if (how) answerWith(response, how, next);
      else next();
    },
  };
}

function answerWith(response: Response, how: Answer, usual: () => void) {
  if (how === 'never') return;
  if (how === 'lost') {
    response.send = () => response.destroy() as typeof response;
    usual();
    return;
  }
  if (typeof how === 'object' && ('onItsWayMs' in how || 'arrives' in how)) {
    const send = response.send.bind(response);
    response.send = (body) => {
      if ('arrives' in how) void how.arrives.then(() => send(body));
      else setTimeout(() => send(body), how.onItsWayMs);
      return response;
    };
    usual();
    return;
  }
  if (how === 'cut') {
    response.writeHead(200, { 'content-type': 'application/json', 'content-length': 1000 });
    response.write('{"ok":true,"items":[{"id":', () => response.destroy());
  } else if ('lateMs' in how) {
    setTimeout(usual, how.lateMs);
  } else {
    response.status(how.status);
    if (how.html !== undefined) response.type('html').send(how.html);
    else if (how.file !== undefined) response.type(extname(response.req.path)).send(how.file);
    else if (how.json !== undefined) response.json(how.json);
    else response.end();
  }
}
