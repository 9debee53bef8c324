import { expect, test } from 'vitest';
import type { LiveStatus } from '../../../../../rules/editor/page.ts';
import { stateBand } from '../state-band.ts';
import { siteBand } from './site-band.tsx';

const sets = [
  { id: 1, name: '耐久', actionCount: 1 },
  { id: 2, name: '歓迎', actionCount: 1 },
];
const live = { connected: [], setId: '1', liveSetId: '1', liveSetName: '耐久', gameMismatch: null } as const;
const gameMismatch = { runningSetId: 12, runningSetName: '歓迎', actionSetId: 11, actionSetName: '耐久' };

test.each<[LiveStatus, text: string, button: string | null, canSwitch: boolean]>([
  // The program keeps its set.
  [{ ...live, state: 'in-program' }, '配信で使われているのは「耐久」です', '耐久 を開く', false],
  [
    { ...live, state: 'connected', liveSetSwitchable: true },
    '配信で使われているのは「耐久」です（このセットのギフトの演出は出ません）',
    '耐久 を開く',
    true,
  ],
  [
    { ...live, state: 'connected', liveSetSwitchable: true, liveSetGone: true },
    'このセットのギフトの演出を出すには、配信をこのセットに切り替えてください',
    null,
    true,
  ],
  [{ ...live, state: 'in-program', liveSetGone: true }, 'このセットのギフトの演出は出ません', null, false],
  [
    { ...live, state: 'in-program', gameMismatch, liveSetSwitchable: true },
    '配信は「耐久」ですが、動いているのは「歓迎」です',
    null,
    false,
  ],
])('the band at the site when %o', (status, text, button, canSwitch) => {
  const all = { status, sets, openSet: 2, setInUse: 1 };
  expect(siteBand(all, stateBand(all) ?? expect.fail())).toMatchObject({ text, button, canSwitch });
});
