import type { ComponentChildren } from 'preact';
import type { ServerStatus } from '../../../../rules/devices/game-server.ts';
import { setNeeds } from '../../rules/rule-list/index.ts';
import { Button, CopyField, EmojiText, Fold, Panel } from '../../ui/index.ts';
import { chat } from './chat.ts';
import { ChatSettingsFields } from './chat-settings.tsx';
import {
  downloadPercent,
  gameServer,
  gameStatus,
  resetWorld,
  startFailure,
  startGame,
  stopGame,
} from './game-server.ts';
import { InGameSettings } from './in-game-settings.tsx';
import { ownPlugins } from './own-plugins.ts';
import { PluginList, Unloaded } from './plugin-list.tsx';
import { serverSettings } from './server-settings.ts';
import { ServerSettingsFields } from './server-settings-fields.tsx';

const LAMPS = {
  stopped: { is: 'idle', word: '停止中' },
  downloading: { is: 'pending', word: 'ダウンロード中' },
  starting: { is: 'pending', word: '起動中…' },
  running: { is: 'active', word: '稼働中' },
  stopping: { is: 'pending', word: '停止中…' },
} as const satisfies Record<ServerStatus, object>;

/** The Minecraft server of the open set, for a set whose rules reach one. */
export function GamePanel() {
  if (!setNeeds.value.minecraft) return null;
  return (
    <GameFrame
      said={
        startFailure.value && (
          <p class="game-said game-said-bad" role="alert">
            <EmojiText text={startFailure.value} />
          </p>
        )
      }
      folds={
        <>
          <Fold title="サーバー設定" onToggle={(isOpen) => isOpen && serverSettings.read()}>
            <ServerSettingsFields />
          </Fold>
          <Fold title="プラグイン" count={<PluginCount />} onToggle={(isOpen) => isOpen && ownPlugins.read()}>
            <PluginList />
          </Fold>
        </>
      }
    >
      <Button kind="danger" onPress={() => resetWorld()}>
        ワールドリセット
      </Button>
    </GameFrame>
  );
}

interface GameFrameProps {
  onStart?(): unknown;
  /** Why it doesn't run. */
  said?: ComponentChildren;
  /** More than what is set of the game itself. */
  folds?: ComponentChildren;
  children?: ComponentChildren;
}

/** How the server is, its one button, where the streamer's own game finds it, and what is set of the game. */
export function GameFrame({ onStart = () => startGame(), said, folds, children }: GameFrameProps) {
  const status = gameStatus.value;
  const lamp = LAMPS[status ?? 'stopped'];
  return (
    <Panel
      title="Minecraftサーバー"
      lamp={{ ...lamp, word: gameServer.value.value?.phase ?? lamp.word }}
      action={<GameButton status={status} onStart={onStart} />}
    >
      {said}
      <div class="game-address">
        <CopyField label="サーバーアドレス" value="localhost" />
        <p class="game-note">※Minecraftの「サーバーアドレス」欄に貼り付けてください</p>
      </div>
      <div class="game-folds">
        <Fold title="ゲーム内設定" startsOpen>
          <InGameSettings />
        </Fold>
        <Fold title="チャット設定" onToggle={(isOpen) => isOpen && chat.read()}>
          <ChatSettingsFields />
        </Fold>
        {folds}
      </div>
      {children}
    </Panel>
  );
}

interface GameButtonProps {
  status: ServerStatus | null;
  onStart(): unknown;
}

function GameButton({ status, onStart }: GameButtonProps) {
  switch (status) {
    case 'running':
      return (
        <Button icon="stop" onPress={stopGame}>
          停止
        </Button>
      );
    case 'starting':
    case 'stopping':
    case 'downloading':
      return (
        <Button busy onPress={() => {}}>
          {status === 'downloading' ? `DL中 ${downloadPercent.value}%` : LAMPS[status].word}
        </Button>
      );
    default:
      return (
        <Button kind="main" icon="play" disabled={status === null} onPress={onStart}>
          起動
        </Button>
      );
  }
}

function PluginCount() {
  const plugins = ownPlugins.value.value?.plugins ?? [];
  if (plugins.some(({ bad }) => bad)) return <Unloaded />;
  return plugins.length > 0 ? plugins.length : null;
}
