import { openWebPage } from '../games/index.ts';
import { Button, Failed, Reading, SaveState } from '../ui/index.ts';
import { closePhoneGame, type PhoneGame } from './phone-game.ts';

/** A set's game on the phone. */
export function PhoneGameScreen({ game: { game, set, record, rules, state } }: { game: PhoneGame }) {
  const list = rules.list.value;
  return (
    <>
      <header class="phone-head">
        <Button kind="quiet" icon="back" onPress={closePhoneGame}>
          一覧
        </Button>
        <h1 data-no-i18n>{set.name || 'セット'}</h1>
        <Button icon="play" onPress={() => openWebPage(game.path)}>
          開く
        </Button>
      </header>
      {list && record.value.value ? (
        <SaveState
          state={state.value}
          unchanged="変更するとすぐ保存され、遊んでいる最中のゲームにも届きます。"
          saved="反映しました"
        />
      ) : record.hasReadFailed.value ? (
        <Failed text="設定を読み込めませんでした。通信を確認してください。" onRetry={record.read} />
      ) : (
        <Reading />
      )}
    </>
  );
}
