import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Step } from '../../../../rules/records.ts';
import { createPulses, type PulseAnswer, type PulseRequest, type Pulses } from './pulses.ts';

let pulses: Pulses;
/** What was felt, with the milliseconds since the start. */
let felt: [number, unknown][];
let isReady: boolean;
let answer: (value: number) => PulseAnswer | Promise<PulseAnswer>;

beforeEach(() => {
  // Starting at 0 makes Date.now() the time since the start of the test.
  vi.useFakeTimers({ now: 0 });
  felt = [];
  isReady = true;
  answer = () => ({ ok: true });
  pulses = createPulses({
    wristband: {
      // The pulse is noted before it is answered, so a refused one is in the list as well.
      async send(_stimulus, value) {
        felt.push([Date.now(), value]);
        return { error: '', ...(await answer(value)) };
      },
      cancel() {},
    },
    // Asked anew each time, so a run under way notices when a test changes it.
    isReady: () => isReady,
    wait: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
  });
});
afterEach(() => vi.useRealTimers());

const pulse = (value: number): Step => ({ type: 'pavlok', stimulus: 'vibe', value });
const wait = (sec?: unknown): Step => ({ type: 'wait', sec });
const request = (id: string, steps: Step[], plan: Partial<PulseRequest['plan']> = {}) => ({
  id,
  plan: { ...plan, steps },
});
const HOUR_MS = 3_600_000;

// 3.7 times is cut to 3 passes: 500 ms of delay, then 200 between passes. 0 times still means
// once. A wait of nothing or 0 takes 1 second, 0.05 is raised to 0.1 and 7200 is lowered to 3600.
test.each<[string, Step[], Partial<PulseRequest['plan']>, number[]]>([
  [
    'whole passes, with their pauses between them',
    [pulse(1)],
    { times: 3.7, delayMs: 500, intervalMs: 200 },
    [500, 700, 900],
  ],
  ['once when nothing is said', [pulse(1), { type: 'command' }], { times: 0 }, [0]],
  ['a wait without a length', [wait(), pulse(1), wait(0), pulse(1)], {}, [1000, 2000]],
  ['a wait out of bounds', [wait(0.05), pulse(1), wait(7200), pulse(1)], {}, [100, 100 + HOUR_MS]],
])('%s', async (_name, steps, plan, times) => {
  const done = pulses.run(request('a', steps, plan));
  await vi.advanceTimersByTimeAsync(2 * HOUR_MS);
  expect(await done).toEqual({ ok: true });
  expect(felt.map(([at]) => at)).toEqual(times);
});

test('what is cancelled is answered at once and felt no more, and the others go on', async () => {
  // Run a would give the value 0 and run b the value 1, both after 5 seconds.
  const [first, second] = ['a', 'b'].map((id, at) => pulses.run(request(id, [wait(5), pulse(at)])));
  await vi.advanceTimersByTimeAsync(1000);
  pulses.cancel('a');
  expect(await first).toEqual({ ok: false });
  // The same id is free again, and what was cancelled under it stays so.
  const anew = pulses.run(request('a', [pulse(7)]));
  // The old wait of a ends within this time, and its 0 must not appear below.
  await vi.advanceTimersByTimeAsync(5000);
  expect([await second, await anew]).toEqual([{ ok: true }, { ok: true }]);
  expect(felt).toEqual([
    [1000, 7],
    [5000, 1],
  ]);

  // Also while the wristband itself doesn't answer.
  answer = () => new Promise(() => {});
  // No send ever resolves here, so only the cancelling can answer these runs.
  const all = ['c', 'd'].map((id) => pulses.run(request(id, [pulse(1), pulse(2)])));
  pulses.cancelAll();
  expect(await Promise.all(all)).toEqual([{ ok: false }, { ok: false }]);
});

test('a request that comes again while it runs is felt once, and both are answered', async () => {
  const both = [1, 2].map(() => pulses.run(request('a', [wait(1), pulse(1)])));
  await vi.advanceTimersByTimeAsync(1000);
  expect(await Promise.all(both)).toEqual([{ ok: true }, { ok: true }]);
  expect(felt).toHaveLength(1);
});

test('without the wristband nothing begins, and its refusal ends the run in its own words', async () => {
  answer = (value) => (value === 2 ? { ok: false, error: 'Pavlok に送れませんでした' } : { ok: true });
  expect(await pulses.run(request('a', [pulse(1), pulse(2), pulse(3)]))).toMatchObject({
    ok: false,
    error: 'Pavlok に送れませんでした',
  });
  // Run b gives its first pulse at 0 ms and waits until 1000. The loss at 500 refuses c before it
  // begins, but b finds out only after its wait, ahead of the second pulse.
  const lost = pulses.run(request('b', [pulse(1), wait(1), pulse(1)]));
  await vi.advanceTimersByTimeAsync(500);
  isReady = false;
  expect(await pulses.run(request('c', [pulse(1)]))).toEqual({ ok: false });
  await vi.advanceTimersByTimeAsync(500);
  expect(await lost).toEqual({ ok: false });
  expect(felt.map(([, value]) => value)).toEqual([1, 2, 1]);
});
