import { expect, test } from 'vitest';
import { applied, type Wristband, whyWristbandFailed } from './wristband.ts';

const before: Wristband = {
  state: 'connected',
  name: 'Pavlok-3',
  error: '',
  savedName: 'Pavlok-3',
  pair: 'failed',
  pairError: 'x',
};
const lost = { state: 'disconnected', name: '', error: '' } as const;

test.each<[Wristband, Partial<Wristband>]>([
  [lost, { state: 'disconnected', name: '', savedName: 'Pavlok-3', pair: 'failed', pairError: 'x' }],
  [
    { ...lost, savedName: '', pair: 'paired' },
    { savedName: '', pair: 'paired', pairError: '' },
  ],
  [{ ...lost, error: 'Bluetooth adapter not available.' }, { error: expect.stringContaining('Bluetooth をオンに') }],
])('after %o the page knows %o', (news, known) => {
  expect(applied(before, news)).toMatchObject(known);
});

test.each([
  [409, { error: 'Pavlok は未接続です' }, 'Pavlok は未接続です'],
  [409, { error: 'NotFoundError: gone' }, /^Pavlok が見つかりませんでした/],
  [409, { error: 'GATT Server is disconnected.' }, /^読み込めませんでした/],
  [401, { error: 'ログインしてください' }, /ログインし直して/],
  [0, {}, /^読み込めませんでした/],
])('a failure with the status %i and %o is told in words that help', (status, data, words) => {
  expect(whyWristbandFailed({ ok: false, status, data, message: '' })).toMatch(words);
});
