import { ChatSettingsFields } from '../../devices/minecraft/index.ts';
import { setNeeds } from '../../rules/rule-list/index.ts';
import { Button, Fold, Panel } from '../../ui/index.ts';

const nothing = () => {};

/** The Minecraft server that the program runs for the open set. */
export function SleepingGameServer() {
  if (!setNeeds.value.minecraft) return null;
  const unknown = <p class="game-note">PC版アプリで、セットを開くと使えます</p>;
  return (
    <Panel
      title="Minecraftサーバー"
      lamp={{ is: 'idle', word: '停止中' }}
      action={
        <Button icon="play" onPress={nothing}>
          起動
        </Button>
      }
    >
      <div class="game-folds">
        <Fold title="ゲーム内設定">
          <p class="game-note">サーバー起動後に確認できます</p>
        </Fold>
        <Fold title="チャット設定">
          <ChatSettingsFields />
        </Fold>
        <Fold title="サーバー設定">{unknown}</Fold>
        <Fold title="プラグイン">{unknown}</Fold>
      </div>
      <Button kind="danger" onPress={nothing}>
        ワールドリセット
      </Button>
    </Panel>
  );
}
