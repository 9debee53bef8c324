import { useMemo, useState } from 'preact/hooks';
import { giftOf } from '../../../../rules/editor/web-action.ts';
import { mixHasMinecraftCommand } from '../../../../rules/steps.ts';
import { pcToast } from '../../ui/index.ts';
import { PartGallery } from '../ready-parts/index.ts';
import { closeRule, type OpenedRule, openedRule } from '../rule-list/index.ts';
import { AddSteps, LeaveRule, rowOf, StepList, stepsIn } from '../steps/index.ts';
import { readTrigger, type TriggerDraft } from '../triggers/index.ts';
import { editRule, type RuleEditing } from './editing.ts';
import { InGame, leaveRule, RuleFrame, Timing, usePart, WholeRule } from './rule-frame.tsx';

/** Is drawn once in the page, and shows while a rule is open. */
export function RuleWindow() {
  const { value: opened } = openedRule;
  return (
    opened && (
      <WholeRule
        onFail={() => {
          closeRule(opened);
          pcToast('編集画面の表示でエラーが発生しました。もう一度お試しください');
        }}
      >
        <OpenRuleWindow opened={opened} />
      </WholeRule>
    )
  );
}

function OpenRuleWindow({ opened }: { opened: OpenedRule }) {
  const editing = useMemo(() => editRule(opened), [opened]);
  const [isGalleryOpen, setGalleryOpen] = useState(false);
  return (
    <>
      <RuleFrame
        editing={editing}
        beside={
          <LeaveRule.Provider
            value={() => leaveRule(editing, '保存していない変更は消えます。\nカードの設定へ移りますか？', '移る')}
          >
            <Effect editing={editing} onReadyParts={() => setGalleryOpen(true)} />
          </LeaveRule.Provider>
        }
      />
      {isGalleryOpen && <PartGallery onAdd={editing.addPart} onClose={() => setGalleryOpen(false)} />}
    </>
  );
}

function Effect({ editing, onReadyParts }: { editing: RuleEditing; onReadyParts(): unknown }) {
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
