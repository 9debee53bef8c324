import { chat } from '../../editor/minecraft/chat.ts';
import { ChatSettingsFields } from '../../editor/minecraft/chat-settings.tsx';
import { GameAddress, GameButton, LAMPS } from '../../editor/minecraft/game-panel.tsx';
import { downloadPercent, gameServer, gameStatus } from '../../editor/minecraft/game-server.ts';
import { InGameSettings } from '../../editor/minecraft/in-game-settings.tsx';
import { Fold, Panel, Progress } from '../../editor/ui/index.ts';
import { startInPlace } from './game-server.ts';

/** The open set's Minecraft server. */
export function GamePanel({ setId }: { setId: number }) {
  const { value: status } = gameStatus;
  const lamp = LAMPS[status ?? 'stopped'];
  return (
    <Panel
      title="Minecraftサーバー"
      lamp={{ ...lamp, word: gameServer.value.value?.phase ?? lamp.word }}
      action={<GameButton status={status} onStart={() => startInPlace(setId)} />}
    >
      <GameAddress />
      <div class="game-folds">
        <Fold title="ゲーム内設定" startsOpen>
          <InGameSettings />
        </Fold>
        <Fold title="チャット設定" onToggle={(isOpen) => isOpen && chat.read()}>
          <ChatSettingsFields />
        </Fold>
      </div>
    </Panel>
  );
}

/** Above the set's title, for the first start takes minutes. */
export function GameDownload() {
  const { value: percent } = downloadPercent;
  return gameStatus.value === 'downloading' ? (
    <Progress part={percent / 100} text={`ダウンロード中... ${percent}%`} />
  ) : null;
}
