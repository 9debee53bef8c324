import { Failed, Reading } from '../../ui/index.ts';
import type { PhoneGame } from './phone-game.ts';
import { useLater } from './use-later.ts';

const loadFrame = () => import('../game-frame/index.ts');

/** The game and its overlays on the phone's picture. */
export function FrameTab({ game }: { game: PhoneGame }) {
  const { part, hasFailed, retry } = useLater(loadFrame);
  if (part) return <part.GameFrame game={game} />;
  return hasFailed ? <Failed text="読み込めませんでした。通信を確認してください。" onRetry={retry} /> : <Reading />;
}
