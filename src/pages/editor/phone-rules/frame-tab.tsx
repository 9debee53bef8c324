import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { Failed, Reading } from '../ui/index.ts';
import type { PhoneGame } from './phone-game.ts';

type Frame = ComponentType<{ game: PhoneGame }>;

/** The game and its overlays on the phone's picture. It is large, and loads when it is first opened. */
export function FrameTab({ game }: { game: PhoneGame }) {
  const [frame, setFrame] = useState<{ view: Frame } | 'reading' | 'failed'>('reading');
  const load = () => {
    setFrame('reading');
    return import('../game-frame/index.ts').then(
      ({ GameFrame }) => setFrame({ view: GameFrame }),
      () => setFrame('failed'),
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once.
  useEffect(() => void load(), []);
  if (frame === 'reading') return <Reading />;
  if (frame === 'failed') {
    return <Failed text="読み込めませんでした。通信を確認してください。" onRetry={load} />;
  }
  const { view: View } = frame;
  return <View game={game} />;
}
