import { useMemo, useRef, useState } from 'preact/hooks';
import { mixHasMinecraftCommand } from '../../../rules/steps.ts';
import { giftOf } from '../../../rules/web-action.ts';
import { type OpenedRule, openedRule } from '../rule-list/index.ts';
import { AddSteps, rowOf, StepList, type StepRow, stepsIn } from '../steps/index.ts';
import { readTrigger, TriggerForm } from '../triggers/index.ts';
import { appConfirm, Button, Fold, NumberField, SaveState, Switch, TextField, Window } from '../ui/index.ts';
import { editRule, type RuleEditing } from './editing.ts';
import { RulePicture } from './rule-picture.tsx';

/** Is drawn once in the page, and shows while a rule is open. */
export function RuleWindow() {
  const { value: opened } = openedRule;
  return opened && <OpenRuleWindow opened={opened} />;
}

function OpenRuleWindow({ opened }: { opened: OpenedRule }) {
  const editing = useMemo(() => editRule(opened), [opened]);
  const { value: state } = editing.state;
  const cause = useRef<HTMLDivElement>(null);

  /** A press beside the window is quickly made. */
  const leave = async () => {
    const mayClose =
      !editing.isChanged() || (await appConfirm('保存していない変更は消えます。\n閉じますか？', { okLabel: '閉じる' }));
    if (mayClose) editing.close();
  };
  const save = async () => {
    await editing.save();
    cause.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  };
  return (
    <Window
      wide
      steady
      title={editing.draft.value.rule ? 'アクションを編集' : '新規アクション'}
      onClose={leave}
      beside={<Effect editing={editing} />}
      foot={
        <>
          {state.is === 'failed' && <SaveState state={state} />}
          <Button kind="main" busy={state.is === 'saving'} onPress={save}>
            保存
          </Button>
          <Button kind="quiet" onPress={editing.close}>
            キャンセル
          </Button>
        </>
      }
    >
      <div ref={cause} class="draft-cause">
        <Cause editing={editing} />
      </div>
    </Window>
  );
}

interface HalfProps {
  editing: RuleEditing;
}

function Cause({ editing }: HalfProps) {
  const { name, description, trigger } = editing.draft.value;
  return (
    <>
      <div class="draft-name">
        <TextField
          multiline
          maxLines={2}
          label="アクション名"
          placeholder="例: Roseプレゼント"
          value={name}
          onChange={(text) => editing.change({ name: text })}
        />
      </div>
      <TextField
        label="説明（メモ・任意）"
        placeholder="このアクションのメモ（ギャラリーの部品説明として表示されます）"
        value={description}
        onChange={(text) => editing.change({ description: text })}
      />
      <TriggerForm
        draft={trigger}
        isRefused={editing.isRefused.value}
        onChange={(fields) => editing.change({ trigger: { ...editing.draft.value.trigger, ...fields } })}
      />
      <RulePicture editing={editing} />
    </>
  );
}

function Effect({ editing }: HalfProps) {
  const { steps, trigger } = editing.draft.value;
  const { type: triggerType, data: triggerData } = readTrigger(trigger) ?? trigger.stored;
  const [newKey, setNewKey] = useState<number | null>(null);
  const changeSteps = (change: (rows: readonly StepRow[]) => readonly StepRow[]) =>
    editing.change({ steps: change(editing.draft.value.steps) });
  return (
    <>
      <h3 class="draft-steps">
        やること<small>（上から順に動きます）</small>
      </h3>
      <StepList rows={steps} newKey={newKey} giftName={giftOf({ triggerType, triggerData })} onChange={changeSteps} />
      <AddSteps
        onAdd={(step) => {
          const row = rowOf(step);
          changeSteps((rows) => [...rows, row]);
          setNewKey(row.key);
        }}
      />
      <Timing editing={editing} />
      {mixHasMinecraftCommand(stepsIn(steps)) && <InGame editing={editing} />}
    </>
  );
}

/** Longer than any live. */
const MOST_SECONDS = 86_400;
/** Stays as it was when the next rule is opened. */
let isTimingOpen = false;

function Timing({ editing }: HalfProps) {
  const { repeatCount, delayMs, intervalMs } = editing.draft.value;
  return (
    <Fold
      title="詳細設定（繰り返し・タイミング）"
      startsOpen={isTimingOpen}
      onToggle={(isOpen) => {
        isTimingOpen = isOpen;
      }}
    >
      <div class="draft-timing">
        <NumberField
          label="繰り返し回数"
          min={1}
          max={100}
          value={repeatCount}
          onChange={(count) => editing.change({ repeatCount: count })}
        />
        <NumberField
          label="遅延 (秒)"
          min={0}
          max={MOST_SECONDS}
          step={0.01}
          value={delayMs / 1000}
          onChange={(seconds) => editing.change({ delayMs: Math.round(seconds * 1000) })}
        />
        <NumberField
          label="間隔 (秒)"
          min={0}
          max={MOST_SECONDS}
          step={0.01}
          value={intervalMs / 1000}
          onChange={(seconds) => editing.change({ intervalMs: Math.round(seconds * 1000) })}
        />
      </div>
    </Fold>
  );
}

/** Only commands of Minecraft show anything in the game. */
function InGame({ editing }: HalfProps) {
  const { showName, showFirework } = editing.draft.value;
  return (
    <section class="draft-in-game">
      <h3>Minecraft演出</h3>
      <Switch
        label="名前を表示（アクション名＋視聴者名）"
        on={showName}
        onChange={(isOn) => editing.change({ showName: isOn })}
      />
      <Switch label="花火を表示" on={showFirework} onChange={(isOn) => editing.change({ showFirework: isOn })} />
    </section>
  );
}
