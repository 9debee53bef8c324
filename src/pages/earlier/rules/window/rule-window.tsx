import { useComputed } from '@preact/signals';
import { useMemo, useState } from 'preact/hooks';
import { PartGallery } from '../../../editor/rules/ready-parts/part-gallery.tsx';
import { InGame, RuleFrame, Timing, WholeRule } from '../../../editor/rules/rule-window/rule-frame.tsx';
import { rowOf, StepList } from '../../../editor/rules/steps/index.ts';
import { stepChipLabels } from '../../../editor/rules/steps/repeats.ts';
import { addNotice, Button, Icon, Segments } from '../../../editor/ui/index.ts';
import { type OpenedRule, openedRule } from '../opened-rule.ts';
import { DEVICES, formOf } from './devices.ts';
import { type Editing, editRule } from './editing.ts';
import { repeatText } from './minecraft-steps.ts';
import { kindIn } from './mixed-steps.ts';
import { READY_PARTS } from './ready-parts.ts';
import { withDevice, withPart } from './rule-draft.ts';
import { OFFERED } from './triggers.ts';
import { TryPart } from './try-part.tsx';

/** Is drawn once in the page, and shows while a rule is open. */
export function RuleWindow() {
  const { value: opened } = openedRule;
  return (
    opened && (
      <WholeRule
        onFail={() => {
          openedRule.value = null;
          addNotice('アクションを開けませんでした。もう一度お試しください。', 5000);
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
        offered={OFFERED}
        tidyName={onTwoLines}
        beside={<Effect editing={editing} onReadyParts={() => setGalleryOpen(true)} />}
      />
      {isGalleryOpen && (
        <PartGallery
          from={READY_PARTS}
          Tool={TryPart}
          onAdd={(part) => {
            editing.change(withPart(editing.draft.value, part));
            addNotice('部品を追加しました', 5000);
          }}
          onClose={() => setGalleryOpen(false)}
        />
      )}
    </>
  );
}

/** What stands on further lines goes on in the second. */
function onTwoLines(name: string): string {
  const [first, ...rest] = name.split('\n');
  return rest.length > 0 ? `${first}\n${rest.join('')}` : name;
}

const DEVICE_OPTIONS = Object.entries(DEVICES).map(([value, { label }]) => ({ value, label }));

/** What runs the rule, and what it then does. */
function Effect({ editing, onReadyParts }: { editing: Editing; onReadyParts(): unknown }) {
  const { value: device } = useComputed(() => editing.draft.value.device);
  return (
    <>
      <Segments
        labelled
        label="動かすもの"
        value={device}
        options={DEVICE_OPTIONS}
        onChange={(chosen) => editing.change(withDevice(editing.draft.value, chosen))}
      />
      {formOf(device) ? (
        <Steps key={device} editing={editing} device={device} />
      ) : (
        <p class="field-note">このデバイスの設定は、ここではまだできません。</p>
      )}
      <div class="step-add">
        <Button kind="quiet" icon="puzzle" onPress={onReadyParts}>
          コマンド部品ギャラリー
        </Button>
      </div>
      <Timing editing={editing} startsOpen={false} />
      {device === 'minecraft' && <InGame editing={editing} />}
    </>
  );
}

function Steps({ editing, device }: { editing: Editing; device: string }) {
  const { value: steps } = useComputed(() => editing.draft.value.steps);
  const [newKey, setNewKey] = useState<number | null>(null);
  const form = formOf(device);
  // Always the same function, or each key that is typed would draw all rows.
  const changeSteps = useMemo(
    () => (change: (rows: typeof steps) => typeof steps) =>
      editing.change({ steps: change(editing.draft.value.steps) }),
    [editing],
  );
  if (!form) return null;
  const problem = form.problem?.();
  return (
    <>
      <StepList
        rows={steps}
        newKey={newKey}
        giftName=""
        kindOf={(step) => kindIn(device, step)}
        repeatLabels={({ count, seconds }) => [repeatText(count, seconds), ...stepChipLabels({ count, seconds })]}
        onChange={changeSteps}
      />
      {problem && (
        <p class="step-warning" role="status">
          <Icon name="warn" />
          {problem}
        </p>
      )}
      <div class="step-add">
        <form.Add
          onAdd={(step) => {
            const row = rowOf(step);
            changeSteps((rows) => [...rows, row]);
            setNewKey(row.key);
          }}
        />
      </div>
    </>
  );
}
