import { expect, test } from 'vitest';
import { courseOf } from './course.ts';

/** Three pages with as many cells as said, named by page and place. The first and the last page have one flag. */
function ringOf(...pages: number[]) {
  return pages.flatMap((cells, page) =>
    Array.from({ length: cells }, (_, cell) => ({ giftName: `${page}-${cell}`, page, flag: page === 1 ? 'b' : 'a' })),
  );
}

/** Where the light is over the last hops, and when it gets there. */
function endOf(ring: ReturnType<typeof ringOf>, winner: string, seconds: number) {
  const hops = [...courseOf(ring, winner, seconds)];
  const feint = hops.findIndex(({ mark }) => mark === 'feint');
  return hops
    .slice(feint)
    .map(({ at, entry, mark }) => [Math.round(at - (hops[feint]?.at ?? 0)), entry.giftName, mark]);
}

test('the light hesitates on another flag and closes in on the winner', () => {
  expect(endOf(ringOf(9, 9, 9), '2-1', 15)).toEqual([
    [0, '1-0', 'feint'],
    [1615, '2-8', 'lit'],
    [1846, '2-0', 'lit'],
    [2077, '2-1', 'lit'],
    [2308, '2-1', 'final'],
  ]);
  // All of one flag: another cell of the page. Short spins don't get hectic.
  expect(endOf(ringOf(2), '0-0', 5)).toEqual([
    [0, '0-1', 'feint'],
    [538, '0-1', 'lit'],
    [658, '0-0', 'lit'],
    [778, '0-0', 'final'],
  ]);
  expect(endOf(ringOf(1), 'not in the list', 0)).toEqual([
    [0, '0-0', 'feint'],
    [1400, '0-0', 'lit'],
    [2000, '0-0', 'final'],
  ]);
});

test.each([
  [5, 5],
  [30, 30],
  [0, 13],
  [-3, 13],
])('a spin of %d s lands after %d s, slower and slower, at last on one page', (asked, seconds) => {
  const hops = [...courseOf(ringOf(9, 9, 9), '1-4', asked)];
  const end = hops.at(-1)?.at ?? 0;
  expect(end / 1000 - seconds).toBeGreaterThanOrEqual(0);
  expect(end / 1000 - seconds).toBeLessThan(0.6);

  const running = hops.slice(
    0,
    hops.findIndex(({ mark }) => mark === 'feint'),
  );
  expect(running[0]).toMatchObject({ at: 0, entry: { giftName: '0-1' } });
  const waits = running.slice(1).map(({ at }, index) => at - (running[index]?.at ?? 0));
  expect(waits).toEqual([...waits].sort((a, b) => a - b));
  const lastOnOtherPage = running.filter(({ entry }) => entry.page !== 1).at(-1);
  expect((running.at(-1)?.at ?? 0) - (lastOnOtherPage?.at ?? 0)).toBeGreaterThan(1500);
});
