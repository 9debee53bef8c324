import type { ComponentChildren } from 'preact';
import { setNeeds } from '../../rules/rule-list/index.ts';
import { Panel, TX } from '../../ui/index.ts';
import { isLinked, type Wristband } from './wristband.ts';

const LAMPS = { connected: 'active', connecting: 'pending', reconnecting: 'pending', disconnected: 'idle' } as const;
const WORDS = {
  connecting: '接続中',
  reconnecting: '切れたのでつなぎ直しています…',
  disconnected: '未接続',
};

/** Windows drops the line to a wristband that it doesn't know. */
export const isUnregistered = ({ pair }: Wristband) => pair === 'failed' || pair === 'unpaired';
const isRegistering = ({ state, pair }: Wristband) => state === 'connected' && pair === 'pairing';

interface WristbandBoxProps {
  wristband: Wristband;
  message: string;
  /** What can be done about it. */
  children: ComponentChildren;
}

/** Beside an open set that reaches the wristband, and wherever there is a line that could drop. */
export function WristbandBox({ wristband, message, children }: WristbandBoxProps) {
  if (!setNeeds.value.pavlok && !isLinked(wristband)) return null;
  const isBad = isUnregistered(wristband);
  const word = wordOf(wristband);
  const lamp = isBad ? 'bad' : isRegistering(wristband) ? 'pending' : LAMPS[wristband.state];
  return (
    <Panel title="Pavlok" lamp={{ is: lamp, word }}>
      <p class="panel-state">{word}</p>
      {message && <p class={isBad ? 'panel-bad' : 'panel-note'}>{message}</p>}
      {children}
    </Panel>
  );
}

function wordOf(wristband: Wristband): string {
  const { state, name } = wristband;
  if (isRegistering(wristband)) return 'Windows に登録しています…';
  if (state !== 'connected') return WORDS[state];
  return TX('つながっています') + (name && `（${name}）`);
}
