import { useEffect, useState } from 'preact/hooks';
import { appAlert, Badge, Button, Empty, Failed, Reading, TriggerIcon, Window } from '../../editor/ui/index.ts';
import { createSetNamed } from '../sets/operations.ts';
import { embedAddress, type Game, type Preset, pluginSets, presetsOf } from './presets.ts';

/** What a new set for a game can begin with. */
export function PresetsWindow({ game }: { game: Game }) {
  const [chosenName, choose] = useState('');
  const isMinecraft = game === 'Minecraft';
  useEffect(() => void (isMinecraft && pluginSets.read()), [isMinecraft]);
  const presets = (isMinecraft && pluginSets.value.value) || [];
  const chosen = presets.find(({ name }) => name === chosenName) ?? presets[0];
  const close = () => {
    presetsOf.value = null;
  };
  return (
    <Window
      wide
      steady
      title={`${game} プリセット`}
      onClose={close}
      beside={chosen ? <Detail preset={chosen} /> : <p>プリセットを選択してください</p>}
      foot={
        <>
          {chosen && (
            <Button kind="main" onPress={async () => (await createSetNamed(chosen.name)) && close()}>
              新しいプリセットを作成
            </Button>
          )}
          {chosen && (
            <Button kind="quiet" onPress={() => appAlert('このプリセットをコピーする機能は準備中です')}>
              コピー
            </Button>
          )}
          <Button kind="quiet" onPress={() => appAlert('管理者画面でプリセットを作成してください')}>
            プリセットを追加
          </Button>
        </>
      }
    >
      {presets.length === 0 ? (
        <NoPresets areRead={isMinecraft} />
      ) : (
        <div class="templates">
          {presets.map(({ name, serverKey, actions }) => (
            <button
              key={name}
              type="button"
              class="template-row"
              aria-current={name === chosen?.name}
              onClick={() => choose(name)}
            >
              <span>{name}</span>
              <Badge kind="quiet">{serverKey ?? 'プラグインなし'}</Badge>
              <span>{`${actions.length} アクション`}</span>
            </button>
          ))}
        </div>
      )}
    </Window>
  );
}

function NoPresets({ areRead }: { areRead: boolean }) {
  const { value: state } = pluginSets.state;
  if (areRead && state.is === 'reading') return <Reading />;
  if (areRead && state.is === 'failed') return <Failed text={state.message} onRetry={() => pluginSets.read()} />;
  return <Empty icon="box" text="プリセットなし" />;
}

function Detail({ preset: { name, description, actions, videoUrl } }: { preset: Preset }) {
  return (
    <>
      <h3 class="game-catch">{name}</h3>
      {actions.length > 0 && (
        <p class="game-tags">
          {actions.map((action) => (
            <span key={action.name} title={action.name}>
              <TriggerIcon kind={action.triggerType} isPicture />
            </span>
          ))}
        </p>
      )}
      {videoUrl?.startsWith('https://') && (
        <iframe class="preset-video" title="紹介動画" src={embedAddress(videoUrl)} allowFullScreen />
      )}
      {description && <p class="game-about">{description}</p>}
    </>
  );
}
