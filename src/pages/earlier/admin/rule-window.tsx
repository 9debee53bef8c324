import { useState } from 'preact/hooks';
import { textOf } from '../../../rules/text.ts';
import { RuleFrame, Timing } from '../../editor/rules/rule-window/rule-frame.tsx';
import { changeRow, removeRow } from '../../editor/rules/steps/step-rows.ts';
import type { OfferedTriggers } from '../../editor/rules/triggers/index.ts';
import { Button, IconButton, NumberField, TextField } from '../../editor/ui/index.ts';
import { commandsAmong, type Editing, newCommand, openedRule } from './rule-editing.ts';

const OFFERED: OfferedTriggers = { kinds: ['gift', 'like', 'follow', 'chat', 'custom'], coinModes: [] };

/** Is drawn once in the page, and shows while a rule is open. */
export function RuleWindow() {
  const { value: editing } = openedRule;
  return (
    editing && <RuleFrame withoutNotes editing={editing} offered={OFFERED} beside={<Effect editing={editing} />} />
  );
}

function Effect({ editing }: { editing: Editing }) {
  return (
    <>
      <Commands editing={editing} />
      <Timing editing={editing}>
        <NumberField
          label="倍率"
          min={0.1}
          max={100}
          step={0.1}
          value={editing.draft.value.multiplier}
          onChange={(multiplier) => editing.change({ multiplier })}
        />
      </Timing>
    </>
  );
}

function Commands({ editing }: { editing: Editing }) {
  const { rule, steps } = editing.draft.value;
  const [newKey, setNewKey] = useState(0);
  return (
    <div class="field">
      <span class="field-label">コマンド</span>
      {commandsAmong(steps).map(({ key, step }, index) => (
        <div key={key} class="admin-row">
          <TextField
            bare
            label="コマンド"
            placeholder={rule || index > 0 ? '例: say Hello' : '例: say Hello @player'}
            startsFocused={key === newKey}
            value={textOf(step.command ?? '')}
            onChange={(command) => editing.change({ steps: changeRow(steps, key, { ...step, command }) })}
          />
          <IconButton icon="close" label="削除" onPress={() => editing.change({ steps: removeRow(steps, key) })} />
        </div>
      ))}
      <Button
        icon="plus"
        onPress={() => {
          const row = newCommand();
          editing.change({ steps: [...steps, row] });
          setNewKey(row.key);
        }}
      >
        コマンドを追加
      </Button>
    </div>
  );
}
