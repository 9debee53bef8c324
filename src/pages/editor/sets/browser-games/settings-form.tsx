import { useEffect, useRef } from 'preact/hooks';
import { Badge, Failed, IconButton, Reading, SaveState } from '../../ui/index.ts';
import type { GameSettings } from '../game-settings/index.ts';
import { GameFields } from '../game-settings/index.ts';
import { COUNTER_GAME } from '../games/index.ts';
import { closeGameSettings } from './opened-game.ts';

/** What the streamer can set in a game, beside its picture. Each change saves itself, and reaches a game that runs. */
export function GameSettingsForm({ settings: { game, record, shown } }: { settings: GameSettings }) {
  const form = useRef<HTMLElement>(null);
  useEffect(() => {
    void record.read();
    form.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    // The game may have switched its list off itself, and the phone page changes the same record.
    const follow = () => void (document.hidden || record.read());
    document.addEventListener('visibilitychange', follow);
    return () => {
      document.removeEventListener('visibilitychange', follow);
      void record.flush();
    };
  }, [record]);

  const { declaration } = shown.value;
  const values = record.value.value;
  const isCounter = game.id === COUNTER_GAME;
  return (
    <section ref={form} class="game-settings">
      <header class="game-settings-head">
        <h3>{isCounter ? 'Drummickの設定' : 'ゲーム画面のギフト一覧の設定'}</h3>
        {!isCounter && (
          <Badge kind="quiet">
            <span data-no-i18n>{game.name}</span>
          </Badge>
        )}
        <IconButton icon="close" label="閉じる" onPress={closeGameSettings} />
      </header>
      {values && declaration ? (
        <>
          <GameFields declaration={declaration} values={values} onChange={record.change} />
          <SaveState
            state={record.state.value}
            unchanged={`変えるとすぐ保存され、遊んでいる最中のゲームにも届きます。${isCounter ? '' : '左の絵がその場で変わります。'}`}
            saved="反映しました"
          />
        </>
      ) : record.hasReadFailed.value ? (
        <Failed text="設定を読み込めませんでした。通信を確認してください。" onRetry={record.read} />
      ) : (
        <Reading />
      )}
    </section>
  );
}
