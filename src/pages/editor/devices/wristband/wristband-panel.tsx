import { Button } from '../../ui/index.ts';
import {
  isLinked,
  pavlokBtSettings,
  pavlokConnect,
  pavlokDisconnect,
  pavlokForget,
  pavlokPairNow,
  pavlokTest,
  type Wristband,
  wristbandNow,
  wristbandsInRange,
} from './wristband.ts';
import { isUnregistered, WristbandBox } from './wristband-box.tsx';

/** The wristband that the program has the line to. */
export function WristbandPanel() {
  const wristband = wristbandNow.value;
  const { state, savedName } = wristband;
  const isConnecting = state === 'connecting';
  return (
    <WristbandBox wristband={wristband} message={messageOf(wristband, wristbandsInRange.value.length > 0)}>
      <WristbandChoices />
      <div class="panel-buttons">
        {isUnregistered(wristband) ? (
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
        {isLinked(wristband) && <Button onPress={pavlokDisconnect}>切る</Button>}
        {!isConnecting && (savedName || state === 'connected') && (
          <Button kind="quiet" onPress={pavlokForget}>
            別の Pavlok に変える
          </Button>
        )}
      </div>
    </WristbandBox>
  );
}

/** Those in range, when the streamer has to say which one is theirs. */
export function WristbandChoices() {
  const { state } = wristbandNow.value;
  if (state === 'connected' || state === 'connecting') return null;
  return wristbandsInRange.value.map(({ id, name }) => (
    <Button key={id} onPress={() => pavlokConnect(id)}>
      {`${name || id} につなぐ`}
    </Button>
  ));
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
