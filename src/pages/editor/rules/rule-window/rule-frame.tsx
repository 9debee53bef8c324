import { useComputed } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useErrorBoundary, useRef } from 'preact/hooks';
import { appConfirm, Button, Fold, NumberField, SaveState, Switch, TextField, Window } from '../../ui/index.ts';
import { type OfferedTriggers, readTrigger, TriggerForm } from '../triggers/index.ts';
import type { RuleFields } from './editing.ts';
import type { RuleDraft } from './rule-draft.ts';
import { RulePicture } from './rule-picture.tsx';

interface RuleFrameProps {
  editing: RuleFields;
  /** What can set the rule off, where that isn't everything. */
  offered?: OfferedTriggers | undefined;
  /** The page keeps no notes on its rules. */
  withoutNotes?: boolean;
  /** How a name of more than two lines is put right, where the rest of it isn't dropped. */
  tidyName?: ((name: string) => string) | undefined;
  /** What the rule then does. */
  beside: ComponentChildren;
}

/** The window around a rule, with all that is said of every rule: its name, what sets it off, its picture. */
export function RuleFrame({ editing, offered, withoutNotes = false, tidyName, beside }: RuleFrameProps) {
  const { value: state } = editing.state;
  const isNew = usePart(editing, ({ rule }) => rule === null);
  const cause = useRef<HTMLDivElement>(null);
  const save = async () => {
    await editing.save();
    cause.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  };
  return (
    <Window
      wide
      steady
      title={isNew ? '新規アクション' : 'アクションを編集'}
      onClose={() => leaveRule(editing, '保存していない変更は消えます。\n閉じますか？', '閉じる')}
      beside={beside}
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
        <Name editing={editing} tidyName={tidyName} />
        {!withoutNotes && <Notes editing={editing} />}
        <Trigger editing={editing} offered={offered} />
        <RulePicture editing={editing} />
      </div>
    </Window>
  );
}

interface WholeRuleProps {
  /** Closes the window and tells the streamer. */
  onFail(): unknown;
  children: ComponentChildren;
}

/** A rule that can't be shown is not left open half filled: what is saved of it would be anybody's guess. */
export function WholeRule({ onFail, children }: WholeRuleProps) {
  const [error] = useErrorBoundary((thrown) => {
    console.error('RuleWindow:', thrown);
    onFail();
  });
  return error ? null : children;
}

/** A press beside the window is quickly made. False when the streamer stays in it. */
export async function leaveRule(editing: RuleFields, question: string, okLabel: string): Promise<boolean> {
  const mayClose = !editing.isChanged() || (await appConfirm(question, { okLabel }));
  if (mayClose) editing.close();
  return mayClose;
}

interface HalfProps {
  editing: RuleFields;
}

/** One part of the draft: whoever shows it is drawn anew only when it changes, and not at each key typed elsewhere. */
export function usePart<Part>({ draft }: Pick<RuleFields, 'draft'>, partOf: (draft: RuleDraft) => Part): Part {
  return useComputed(() => partOf(draft.value)).value;
}

function Name({ editing, tidyName }: HalfProps & Pick<RuleFrameProps, 'tidyName'>) {
  const name = usePart(editing, (draft) => draft.name);
  return (
    <div class="draft-name">
      <TextField
        multiline
        {...(tidyName ? { tidy: tidyName } : { maxLines: 2 })}
        startsFocused={editing.draft.peek().rule === null}
        label="アクション名"
        placeholder="例: Roseプレゼント"
        value={name}
        onChange={(text) => editing.change({ name: text })}
      />
    </div>
  );
}

function Notes({ editing }: HalfProps) {
  const description = usePart(editing, (draft) => draft.description);
  return (
    <TextField
      label="説明（メモ・任意）"
      placeholder="このアクションのメモ（ギャラリーの部品説明として表示されます）"
      value={description}
      onChange={(text) => editing.change({ description: text })}
    />
  );
}

function Trigger({ editing, offered }: HalfProps & Pick<RuleFrameProps, 'offered'>) {
  const trigger = usePart(editing, (draft) => draft.trigger);
  return (
    <TriggerForm
      draft={trigger}
      offered={offered}
      isRefused={editing.isRefused.value && readTrigger(trigger) === null}
      onChange={(fields) => editing.change({ trigger: { ...editing.draft.value.trigger, ...fields } })}
    />
  );
}

/** Longer than any live. */
const MOST_SECONDS = 86_400;
/** Stays as it was when the next rule is opened. */
let isTimingOpen = false;

interface TimingProps extends HalfProps {
  startsOpen?: boolean;
  /** What else a page sets there. */
  children?: ComponentChildren;
}

export function Timing({ editing, startsOpen = isTimingOpen, children }: TimingProps) {
  const { repeatCount, delayMs, intervalMs } = editing.draft.value;
  return (
    <Fold
      title="詳細設定（繰り返し・タイミング）"
      startsOpen={startsOpen}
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
        {children}
      </div>
    </Fold>
  );
}

/** Only commands of Minecraft show anything in the game. */
export function InGame({ editing }: HalfProps) {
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
