import { useState } from 'preact/hooks';
import { NAME_MAX } from '../../../../../rules/matching/effects.ts';
import { UndoButtons } from '../../../frame/undo-buttons.tsx';
import { openTrigger, type TriggerDraft, TriggerForm } from '../../../rules/triggers/index.ts';
import { Button, Fold, SaveState, TextField, Window } from '../../../ui/index.ts';
import { tryOpened } from '../records/actions.ts';
import type { EditedEffect } from '../records/effect.ts';
import type { OpenedEffect } from '../records/effect-record.ts';
import { changeEffect, edited, isWindowOpen, opened } from '../records/opened.ts';
import { hasCause, isSameTrigger, triggerIn, withTrigger } from '../records/trigger.ts';
import { TriggerText } from '../trigger-text.tsx';
import { ItemList } from './item-list.tsx';
import { OptionFields } from './option-fields.tsx';

/** The open effect: what sets it off, and what it shows and plays. There is no save button. */
export function EffectWindow() {
  const effect = edited.value;
  const opening = opened.value;
  if (!isWindowOpen.value || !effect || !opening) return null;
  return <Drawer key={opening.key} opening={opening} effect={effect} />;
}

interface DrawerProps {
  opening: OpenedEffect;
  effect: EditedEffect;
}

function Drawer({ opening, effect }: DrawerProps) {
  const { id, record } = opening;
  const close = () => {
    isWindowOpen.value = false;
    return record.flush();
  };
  return (
    <Window
      title={id.value === null ? '新しい演出' : '演出を編集'}
      onClose={close}
      foot={
        <>
          <SaveState state={record.state.value} unchanged="変えると自動で保存します" saved="自動で保存しました" />
          <UndoButtons record={record} />
          <Button icon="play" onPress={tryOpened}>
            試す
          </Button>
          <Button kind="quiet" onPress={close}>
            閉じる
          </Button>
        </>
      }
    >
      <div class="effect-window">
        <TextField
          label="演出の名前"
          placeholder="例：Rose のお礼"
          maxLength={NAME_MAX}
          value={effect.name}
          onChange={(name) => changeEffect({ name })}
        />
        <EffectTrigger effect={effect} />
        <ItemList items={effect.items} />
        <Fold title="詳細設定（連打・順番・間隔）">
          <OptionFields
            options={effect.options}
            onChange={(options) => changeEffect({ options: { ...effect.options, ...options } })}
          />
        </Fold>
      </div>
    </Window>
  );
}

/**
 * The form keeps what is half typed. After an undo it begins anew with what is stored. Once a gift is chosen it makes room
 * for what the effect shows.
 */
function EffectTrigger({ effect }: { effect: EditedEffect }) {
  const { trigger } = effect;
  const [isOpen, setOpen] = useState(!hasCause(trigger));
  const [form, setForm] = useState({ draft: openTrigger(trigger), trigger });
  const draft = isSameTrigger(form.trigger, trigger) ? form.draft : openTrigger(trigger);
  const change = (fields: Partial<TriggerDraft>) => {
    const changed = { ...draft, ...fields };
    // Without its exact amount it would answer every gift, and without its keyword every comment, also while the streamer
    // types another one in mid-live: until there is one, the effect keeps its trigger.
    const next = triggerIn(changed) ?? trigger;
    setForm({ draft: changed, trigger: next });
    if (!isSameTrigger(next, trigger)) changeEffect(withTrigger(effect, next));
    if (fields.picked) setOpen(false);
  };
  return (
    <Fold title="きっかけ" count={<TriggerText trigger={trigger} />} startsOpen={isOpen} onToggle={setOpen}>
      <TriggerForm draft={draft} onChange={change} />
    </Fold>
  );
}
