import { setNeeds } from '../rule-list/index.ts';
import { Button, Panel, TX } from '../ui/index.ts';
import {
  isLinked,
  pavlokBtSettings,
  pavlokConnect,
  pavlokForget,
  pavlokPairNow,
  pavlokTest,
  type Wristband,
  wristbandNow,
  wristbandsInRange,
} from './wristband.ts';

const LAMPS = { connected: 'active', connecting: 'pending', reconnecting: 'pending', disconnected: 'idle' } as const;
const WORDS = {
  connecting: '接続中',
  reconnecting: '切れたのでつなぎ直しています…',
  disconnected: '未接続',
};

/** Windows drops the line to a wristband that it doesn't know. */
const isUnregistered = ({ pair }: Wristband) => pair === 'failed' || pair === 'unpaired';
const isRegistering = ({ state, pair }: Wristband) => state === 'connected' && pair === 'pairing';

/** Beside an open set that reaches the wristband, and wherever there is a line that could drop. */
export function WristbandPanel() {
  const wristband = wristbandNow.value;
  const { state, savedName } = wristband;
  if (!setNeeds.value.pavlok && !isLinked(wristband)) return null;
  const isBad = isUnregistered(wristband);
  const word = wordOf(wristband);
  const message = messageOf(wristband, wristbandsInRange.value.length > 0);
  const isConnecting = state === 'connecting';
  return (
    <Panel title="Pavlok" lamp={{ is: isBad ? 'bad' : isRegistering(wristband) ? 'pending' : LAMPS[state], word }}>
      <p class="panel-state">{word}</p>
      {message && <p class={isBad ? 'panel-bad' : 'panel-note'}>{message}</p>}
      <WristbandChoices />
      <div class="panel-buttons">
        {isBad ? (
          <>
            <Button onPress={pavlokBtSettings}>Bluetooth の設定を開く</Button>
            <Button onPress={pavlokPairNow}>もう一度つなぐ</Button>
          </>
        ) : (
          <Button
            // Those that were found are the next step.
            kind={wristbandsInRange.value.length > 0 ? 'quiet' : 'normal'}
            busy={isConnecting}
            onPress={() => pavlokConnect()}
          >
            Pavlokとつなぐ
          </Button>
        )}
        {state === 'connected' && <Button onPress={pavlokTest}>試す（弱い振動）</Button>}
        {!isConnecting && (savedName || state === 'connected') && (
          <Button kind="quiet" onPress={pavlokForget}>
            別の Pavlok に変える
          </Button>
        )}
      </div>
    </Panel>
  );
}

/** Those in range, when the streamer has to say which is his. */
export function WristbandChoices() {
  const { state } = wristbandNow.value;
  if (state === 'connected' || state === 'connecting') return null;
  return wristbandsInRange.value.map(({ id, name }) => (
    <Button key={id} onPress={() => pavlokConnect(id)}>
      {`${name || id} につなぐ`}
    </Button>
  ));
}

function wordOf(wristband: Wristband): string {
  const { state, name } = wristband;
  if (isRegistering(wristband)) return 'Windows に登録しています…';
  if (state !== 'connected') return WORDS[state];
  return TX('つながっています') + (name && `（${name}）`);
}

function messageOf(wristband: Wristband, hasChoices: boolean): string {
  const { state, error, pair, pairError, savedName } = wristband;
  if (isUnregistered(wristband)) {
    return pairError || (pair === 'unpaired' ? 'Windows に登録されていません' : 'Windows に登録できませんでした');
  }
  if (error) return error;
  if (state === 'connected') return '';
  if (hasChoices) {
    return '近くの Pavlok が見つかりました。自分の Pavlok を選んでください（名前の末尾の英数字を、スマホの Pavlok アプリなどで確かめてから。次からはその1台にだけつなぎます）';
  }
  return savedName ? `いつもつなぐ Pavlok：${savedName}` : '';
}
