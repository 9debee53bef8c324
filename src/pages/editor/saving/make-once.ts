import type { Answer, Failure } from './request.ts';

interface Making<Body, Made> {
  create(body: Body): Promise<Answer<Made>>;
  update(id: number, body: Body): Promise<Answer<Made>>;
  /** All that there are now. */
  list(): Promise<Answer<readonly Made[]>>;
  /** Those that the page knew before. */
  known(): readonly { id: number }[];
  /** What is the same in what was sent and in what was made of it. */
  keyOf(one: Body | Made): string;
}

/**
 * For one new thing, however often it has to be sent: it may have been stored although its answer got lost, and with a
 * second one each gift would fire twice.
 */
export function makeOnce<Body, Made extends { id: number }>(
  making: Making<Body, Made>,
): (body: Body) => Promise<Answer<Made>> {
  let lost: { key: string; before: ReadonlySet<number>; failure: Failure } | null = null;
  return async (body) => {
    if (lost) {
      const { key, before, failure } = lost;
      const there = await making.list();
      // Nobody can tell.
      if (!there.ok) return failure;
      const found = there.data.find((one) => !before.has(one.id) && making.keyOf(one) === key);
      lost = null;
      if (found) return making.update(found.id, body);
    }
    const before = new Set(making.known().map(({ id }) => id));
    const answer = await making.create(body);
    const isRefused = answer.status >= 400 && answer.status < 500;
    if (!answer.ok && !isRefused) lost = { key: making.keyOf(body), before, failure: answer };
    return answer;
  };
}
