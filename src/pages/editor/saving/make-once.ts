import type { Answer } from './request.ts';

interface Making<Body, Made> {
  create(body: Body): Promise<Answer<Made>>;
  /** It has been there since an earlier press, and is to be as it was sent now. */
  update(made: Made, body: Body): Promise<Answer<Made>>;
  /** Those there now that may have been made of what was sent. */
  alike(sent: Body): Promise<Answer<readonly Made[]>>;
  /** What the page knew before, so that anything else is new. */
  known(): readonly { id: number }[];
}

/** What was sent without a clear answer so far. */
export interface Sent<Body, Made> {
  body: Body;
  before: readonly number[];
  /** It has been found, and an update of it has yet to be taken. */
  made?: Made;
}

/** Keeps what was sent until it is known what came of it. */
export interface Note<Body, Made> {
  read(): Sent<Body, Made> | null;
  write(sent: Sent<Body, Made> | null): void;
}

/**
 * For one new thing, however often it has to be sent: it may have been stored although its answer got lost, and with a
 * second one each gift would fire twice.
 */
export function makeOnce<Body, Made extends { id: number }>(
  making: Making<Body, Made>,
  note: Note<Body, Made> = noteHere(),
): (body: Body) => Promise<Answer<Made>> {
  return async (body) => {
    const sent = note.read();
    if (sent) {
      const there = sent.made ? null : await making.alike(sent.body);
      // Nobody knows whether it was made, and a second try could make it twice.
      if (there && !there.ok) return { ...there, message: '' };
      const made = sent.made ?? there?.data.find(({ id }) => !sent.before.includes(id));
      if (made) {
        note.write({ ...sent, made });
        const answer = await making.update(made, body);
        if (answer.ok || answer.status === 404) note.write(null);
        return answer;
      }
    }
    note.write({ body, before: making.known().map(({ id }) => id) });
    const answer = await making.create(body);
    const isRefused = answer.status >= 400 && answer.status < 500;
    if (answer.ok || isRefused) note.write(null);
    return answer;
  };
}

function noteHere<Body, Made>(): Note<Body, Made> {
  let noted: Sent<Body, Made> | null = null;
  return {
    read: () => noted,
    write(sent) {
      noted = sent;
    },
  };
}
