import { afterEach, expect, test, vi } from 'vitest';
import { createSwitchFollower } from './follow-switch.ts';

afterEach(() => vi.useRealTimers());

/** A phone that ends each word only when it is told to. */
function slowPhone() {
  const phone = {
    isOn: false,
    isSiteSilent: false,
    said: [] as string[],
    ends: [] as unknown[],
    finish: (_hasWorked = true) => {},
  };
  const hear = (word: string) =>
    new Promise<void>((resolve, reject) => {
      phone.said.push(word);
      phone.finish = (hasWorked = true) => (hasWorked ? resolve() : reject(new Error('no')));
    });
  const follow = createSwitchFollower({
    settled: () => (phone.isSiteSilent ? new Promise(() => {}) : Promise.reject(new Error('not stored'))),
    isWanted: () => phone.isOn,
    start: (isBack) => hear(isBack ? 'go on' : 'start'),
    stop: () => hear('stop'),
    onEnd: (end) => phone.ends.push(end),
  });
  const press = (isOn: boolean) => {
    phone.isOn = isOn;
    void follow();
  };
  const rest = () => vi.advanceTimersByTimeAsync(10);
  return { phone, follow, press, rest };
}

test('on, and off at once: the phone hears one word at a time, and the last one last', async () => {
  vi.useFakeTimers();
  const { phone, press, rest } = slowPhone();
  press(true);
  await rest();
  press(false);
  press(true);
  press(false);
  await rest();
  expect(phone.said).toEqual(['start']);
  phone.finish();
  await rest();
  expect(phone.said).toEqual(['start', 'stop']);
  expect(phone.ends).toEqual([]);
  phone.finish();
  await rest();
  expect(phone.ends).toEqual([{ isRunning: false, hasFailed: false }]);
});

test('a phone that refuses or never answers isn’t taken for one that reads, and hears the next word', async () => {
  vi.useFakeTimers();
  const { phone, follow, press, rest } = slowPhone();
  press(true);
  await rest();
  phone.finish(false);
  await rest();
  void follow({ isBack: true });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(phone.ends).toEqual(Array(2).fill({ isRunning: false, hasFailed: true }));
  // It must be quiet at once, whether or not that can be stored.
  phone.isSiteSilent = true;
  press(false);
  await rest();
  expect(phone.said).toEqual(['start', 'go on', 'stop']);
});
