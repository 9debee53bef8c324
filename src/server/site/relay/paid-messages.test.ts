import type { Socket } from 'socket.io-client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createPaidMessages, type Message } from './paid-messages.ts';

test('what the site has not had after minutes stays away, and is told', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const [emit, lost] = [vi.fn(), vi.fn()];
  const paid = createPaidMessages(
    () => ({ emit }) as unknown as Socket,
    () => false,
    lost,
  );
  const messages: Message[] = ['wheel:fire', 'gift:received', 'comment:received'].map((event) => [event, {}]);
  paid.lineIsDown();
  for (const message of messages) {
    paid.keeps(message);
    vi.advanceTimersByTime(200_000);
  }
  expect(lost.mock.calls).toEqual([['wheel:fire'], ['gift:received']]);
  paid.keeps(['gacha:fire', {}]);
  paid.lineIsUp();
  vi.advanceTimersByTime(600_000);
  expect([emit.mock.calls, lost.mock.calls.length]).toEqual([[['gacha:fire', {}]], 2]);
});
