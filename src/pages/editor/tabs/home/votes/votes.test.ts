import { expect, test, vi } from 'vitest';
import { rvLoad, rvVote, votes } from './votes.ts';

const listWith = (mine: number | '') => Response.json({ ok: true, signedIn: true, mine, items: [{ id: 7, votes: 1 }] });

test('an answer that set out before a vote does not take it back', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const server = vi.fn<() => Promise<Response>>();
  vi.stubGlobal('fetch', server);
  server.mockResolvedValueOnce(listWith(''));
  await rvLoad();
  await rvLoad();
  expect(server).toHaveBeenCalledTimes(1);

  vi.advanceTimersByTime(60_000);
  let answerOld = (_: Response) => {};
  server.mockReturnValueOnce(
    new Promise((resolve) => {
      answerOld = resolve;
    }),
  );
  const old = rvLoad();
  server.mockResolvedValueOnce(listWith(7));
  await rvVote(7);
  answerOld(listWith(''));
  await old;
  expect(votes.value?.mine).toBe(7);
});
