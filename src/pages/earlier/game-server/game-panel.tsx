import { GameFrame } from '../../editor/devices/minecraft/game-panel.tsx';
import { downloadPercent, gameStatus } from '../../editor/devices/minecraft/game-server.ts';
import { Progress } from '../../editor/ui/index.ts';
import { startInPlace } from './game-server.ts';

/** The open set's Minecraft server. */
export function GamePanel({ setId }: { setId: number }) {
  return <GameFrame onStart={() => startInPlace(setId)} />;
}

/** Above the set's title, for the first start takes minutes. */
export function GameDownload() {
  const { value: percent } = downloadPercent;
  return gameStatus.value === 'downloading' ? (
    <Progress part={percent / 100} text={`ダウンロード中... ${percent}%`} />
  ) : null;
}
