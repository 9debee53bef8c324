import { useEffect, useRef, useState } from 'preact/hooks';
import { Button, Icon, SaveState, type SaveStateValue } from '../../../ui/index.ts';
import { closeRule } from '../opened-rule.ts';
import { tellAnswer } from '../screen-news.ts';
import { testRule, waitingTests } from '../test-runs.ts';
import type { RuleEditing } from './editing.ts';
import { copyRule, removeRule, saveRule } from './saving.ts';

export function RuleFoot({ editing }: { editing: RuleEditing }) {
  if (editing.isNew) {
    return (
      <>
        <Button kind="quiet" onPress={closeRule}>
          やめる
        </Button>
        <Button kind="main" onPress={() => saveRule(editing)}>
          追加する
        </Button>
      </>
    );
  }
  return (
    <>
      <Trial editing={editing} />
      <Button kind="danger" onPress={() => removeRule(editing)}>
        削除
      </Button>
      <Button kind="quiet" onPress={() => copyRule(editing)}>
        コピー
      </Button>
      <Button kind="main" onPress={() => saveRule(editing)}>
        保存
      </Button>
    </>
  );
}

type Said = Extract<SaveStateValue, { message: string }>;

/** Each press is one trial, and its answer comes when the sheet may be closed. */
function Trial({ editing: { game, key } }: { editing: RuleEditing }) {
  const [said, setSaid] = useState<Said | null>(null);
  const [height, setHeight] = useState(0);
  const isThere = useRef(true);
  useEffect(
    () => () => {
      isThere.current = false;
    },
    [],
  );
  const waiting = waitingTests.value.get(key) ?? 0;
  const press = () => testRule(game, key, (news) => (isThere.current ? setSaid(news) : tellAnswer(game, news)));
  return (
    <>
      <button
        type="button"
        class={`button button-normal sheet-test ${waiting > 0 ? 'sheet-test-waiting' : ''}`}
        // With the number alone it would be lower, and a second press would miss it.
        style={waiting > 0 ? { minBlockSize: `${height}px` } : undefined}
        data-presses="each"
        onClick={({ currentTarget }) => {
          setHeight(currentTarget.offsetHeight);
          press();
        }}
      >
        <Icon name={waiting > 0 ? 'timer' : 'play'} />
        {waiting > 0 ? (
          <span dir="ltr">{`×${waiting}`}</span>
        ) : (
          <span>
            試す<small>（ゲームを開いている所に1回送る・保存済みの内容）</small>
          </span>
        )}
      </button>
      <div class="sheet-said">{said && <SaveState state={said} />}</div>
    </>
  );
}
