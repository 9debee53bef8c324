/*
 * Shows the wristband that this tab holds, with a button to connect and, once connected, one to
 * try it. State and error come from the tab's signals, and the buttons just call its methods.
 */
import { WristbandBox } from '../../devices/wristband/index.ts';
import { Button } from '../../ui/index.ts';
import type { TabWristband } from './tab-wristband.ts';

interface TabWristbandPanelProps {
  tab: TabWristband;
  /** Some browsers can't reach any wristband. */
  hasBluetooth: boolean;
}

export function TabWristbandPanel({ tab, hasBluetooth }: TabWristbandPanelProps) {
  const { state, error } = tab.now.value;
  const isConnected = state === 'connected';
  // Missing Bluetooth comes first, then an open PC program, which counts only while connected. An
  // error takes the place of any of these notes.
  const note = !hasBluetooth
    ? 'Chrome か Edge で開いてください'
    : isConnected && tab.isProgramOpen.value
      ? 'このタブを開いている間だけ使えます。PC アプリが起動中です＝アプリで配信するときと「実行」（試し）は、アプリの Pavlok を使います（アプリの右の欄でつないでください）'
      : 'このタブを開いている間だけ使えます';
  return (
    <WristbandBox wristband={tab.now.value} message={error || note}>
      <div class="panel-buttons">
        <Button disabled={!hasBluetooth} busy={state === 'connecting'} onPress={tab.connect}>
          Pavlokとつなぐ
        </Button>
        {isConnected && <Button onPress={tab.test}>試す（弱い振動）</Button>}
      </div>
      {!isConnected && navigator.userAgent.includes('Windows') && (
        <p class="panel-note">
          ※Windows の「設定」→「Bluetooth とデバイス」→「デバイスの追加」で Pavlok
          を登録してください（登録すると切れにくくなります）
        </p>
      )}
    </WristbandBox>
  );
}
