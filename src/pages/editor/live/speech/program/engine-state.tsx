import { Button, Progress } from '../../../ui/index.ts';
import { EngineLine } from '../engine-line.tsx';
import { engine, installNow } from './voicevox.ts';

const SIZE_GB = 1.9;

/** How far the voice is, in the streamer's words, and what they can do about it. */
export function EngineState() {
  const status = engine.value;
  if (!status) return <EngineLine>確かめています…</EngineLine>;

  const { phase, progress, version, gpu, error, waitingLive } = status;
  if (waitingLive && phase !== 'ready') {
    return (
      <>
        <EngineLine icon="pause">
          配信中なので、配信が終わってから VOICEVOX を入れます（約1.8GB・今は Windows の声で読みます）
        </EngineLine>
        <Button dense onPress={installNow}>
          今すぐ入れる
        </Button>
      </>
    );
  }
  switch (phase) {
    case 'ready':
      return <EngineLine icon="ok">{`使えます（${gpu ? 'GPU' : 'CPU'}・VOICEVOX ${version}）`}</EngineLine>;
    case 'downloading': {
      const done = `${Math.round(progress * 100)}%（約${(progress * SIZE_GB).toFixed(1)} / ${SIZE_GB}GB・初回だけ）`;
      return (
        <>
          <Progress part={progress} text={`VOICEVOX を入れています… ${done}`} />
          <EngineLine>入るまでは Windows の声で読みます。</EngineLine>
        </>
      );
    }
    case 'extracting':
      return <EngineLine busy>VOICEVOX を準備しています…（もうすぐ使えます）</EngineLine>;
    case 'idle':
    case 'checking':
    case 'starting':
      return <EngineLine busy>VOICEVOX を起動しています…</EngineLine>;
    case 'error':
      return (
        <>
          <EngineLine icon="warn">{`VOICEVOX が使えません：${error}（いまは Windows の声で読みます）`}</EngineLine>
          <Button dense onPress={installNow}>
            もう一度
          </Button>
        </>
      );
  }
}
