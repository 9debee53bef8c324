import type { ComponentChildren } from 'preact';
import { Button, Icon, type IconName, Progress } from '../ui/index.ts';
import { engine, installNow } from './voicevox.ts';

const SIZE_GB = 1.9;

/** How far the voice is, in the streamer's words, and what he can do about it. */
export function EngineState() {
  const status = engine.value;
  if (!status) return <Line>確かめています…</Line>;

  const { phase, progress, version, gpu, error, waitingLive } = status;
  if (waitingLive && phase !== 'ready') {
    return (
      <>
        <Line icon="pause">
          配信中なので、配信が終わってから VOICEVOX を入れます（約1.8GB・今は Windows の声で読みます）
        </Line>
        <Button dense onPress={installNow}>
          今すぐ入れる
        </Button>
      </>
    );
  }
  switch (phase) {
    case 'ready':
      return <Line icon="ok">{`使えます（${gpu ? 'GPU' : 'CPU'}・VOICEVOX ${version}）`}</Line>;
    case 'downloading': {
      const done = `${Math.round(progress * 100)}%（約${(progress * SIZE_GB).toFixed(1)} / ${SIZE_GB}GB・初回だけ）`;
      return (
        <>
          <Progress part={progress} text={`VOICEVOX を入れています… ${done}`} />
          <Line>入るまでは Windows の声で読みます。</Line>
        </>
      );
    }
    case 'extracting':
      return <Line busy>VOICEVOX を準備しています…（もうすぐ使えます）</Line>;
    case 'idle':
    case 'checking':
    case 'starting':
      return <Line busy>VOICEVOX を起動しています…</Line>;
    case 'error':
      return (
        <>
          <Line icon="warn">{`VOICEVOX が使えません：${error}（いまは Windows の声で読みます）`}</Line>
          <Button dense onPress={installNow}>
            もう一度
          </Button>
        </>
      );
  }
}

function Line({ icon, busy = false, children }: { icon?: IconName; busy?: boolean; children: ComponentChildren }) {
  return (
    <p class={`speech-engine ${icon ? `speech-engine-${icon}` : ''}`}>
      {busy && <span class="ring" />}
      {icon && <Icon name={icon} />}
      <span>{children}</span>
    </p>
  );
}
