import { useComputed } from '@preact/signals';
import { useErrorBoundary, useMemo, useRef, useState } from 'preact/hooks';
import { giftOf } from '../../../rules/editor/web-action.ts';
import { mixHasMinecraftCommand } from '../../../rules/steps.ts';
import { PartGallery } from '../ready-parts/index.ts';
import { closeRule, type OpenedRule, openedRule } from '../rule-list/index.ts';
import { AddSteps, LeaveRule, rowOf, StepList, stepsIn } from '../steps/index.ts';
import { readTrigger, type TriggerDraft, TriggerForm } from '../triggers/index.ts';
import { appConfirm, Button, Fold, NumberField, pcToast, SaveState, Switch, TextField, Window } from '../ui/index.ts';
import { editRule, type RuleEditing } from './editing.ts';
import type { RuleDraft } from './rule-draft.ts';
import { RulePicture } from './rule-picture.tsx';

/** Is drawn once in the page, and shows while a rule is open. */
export function RuleWindow() {
  const { value: opened } = openedRule;
  return opened && <Opening opened={opened} />;
}

/** A rule that can't be shown is not left open half filled: what is saved of it would be anybody's guess. */
function Opening({ opened }: { opened: OpenedRule }) {
  const [error] = useErrorBoundary((thrown) => {
    console.error('RuleWindow:', thrown);
    closeRule(opened);
    pcToast('編集画面の表示でエラーが発生しました。もう一度お試しください');
  });
  return error ? null : <OpenRuleWindow opened={opened} />;
}

function OpenRuleWindow({ opened }: { opened: OpenedRule }) {
  const editing = useMemo(() => editRule(opened), [opened]);
  const { value: state } = editing.state;
  const isNew = usePart(editing, ({ rule }) => rule === null);
  const cause = useRef<HTMLDivElement>(null);
  const [isGalleryOpen, setGalleryOpen] = useState(false);

  /** A press beside the window is quickly made. */
  const leave = async (question: string, okLabel: string) => {
    const mayClose = !editing.isChanged() || (await appConfirm(question, { okLabel }));
    if (mayClose) editing.close();
    return mayClose;
  };
  const save = async () => {
    await editing.save();
    cause.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  };
  return (
    <>
      <Window
        wide
        steady
        title={isNew ? '新規アクション' : 'アクションを編集'}
        onClose={() => leave('保存していない変更は消えます。\n閉じますか？', '閉じる')}
        beside={
          <LeaveRule.Provider value={() => leave('保存していない変更は消えます。\nカードの設定へ移りますか？', '移る')}>
            <Effect editing={editing} onReadyParts={() => setGalleryOpen(true)} />
          </LeaveRule.Provider>
        }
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
      {isGalleryOpen && <PartGallery onAdd={editing.addPart} onClose={() => setGalleryOpen(false)} />}
    </>
  );
}

interface HalfProps {
  editing: RuleEditing;
}

/** One part of the draft: whoever shows it is drawn anew only when it changes, and not at each key typed elsewhere. */
function usePart<Part>({ draft }: RuleEditing, partOf: (draft: RuleDraft) => Part): Part {
  return useComputed(() => partOf(draft.value)).value;
}

function Cause({ editing }: HalfProps) {
  return (
    <>
      <Texts editing={editing} />
      <Trigger editing={editing} />
      <RulePicture editing={editing} />
    </>
  );
}

function Texts({ editing }: HalfProps) {
  const name = usePart(editing, (draft) => draft.name);
  const description = usePart(editing, (draft) => draft.description);
  return (
    <>
      <div class="draft-name">
        <TextField
          multiline
          maxLines={2}
          startsFocused={editing.draft.peek().rule === null}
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
    </>
  );
}

function Trigger({ editing }: HalfProps) {
  const trigger = usePart(editing, (draft) => draft.trigger);
  return (
    <TriggerForm
      draft={trigger}
      isRefused={editing.isRefused.value && readTrigger(trigger) === null}
      onChange={(fields) => editing.change({ trigger: { ...editing.draft.value.trigger, ...fields } })}
    />
  );
}

function Effect({ editing, onReadyParts }: HalfProps & { onReadyParts(): unknown }) {
  const steps = usePart(editing, (draft) => draft.steps);
  const [newKey, setNewKey] = useState<number | null>(null);
  return (
    <>
      <h3 class="draft-steps">
        やること<small>（上から順に動きます）</small>
      </h3>
      <StepList
        rows={steps}
        newKey={newKey}
        giftName={usePart(editing, ({ trigger }) => giftNameIn(trigger))}
        onChange={editing.changeSteps}
      />
      <AddSteps
        onReadyParts={onReadyParts}
        onAdd={(step) => {
          const row = rowOf(step);
          editing.changeSteps((rows) => [...rows, row]);
          setNewKey(row.key);
        }}
      />
      <Timing editing={editing} />
      {mixHasMinecraftCommand(stepsIn(steps)) && <InGame editing={editing} />}
    </>
  );
}

/** Empty when it is not one gift that sets off the rule. */
function giftNameIn(draft: TriggerDraft): string {
  const { type, data } = readTrigger(draft) ?? draft.stored;
  return giftOf({ triggerType: type, triggerData: data });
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
