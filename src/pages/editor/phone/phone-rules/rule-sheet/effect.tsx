import { useState } from 'preact/hooks';
import { numberOr } from '../../../../../rules/values.ts';
import { TickBox } from '../../../ui/index.ts';
import { ChosenEffect, EffectPicker } from '../effect-picker.tsx';
import { effectOf } from '../effects.ts';
import type { RuleEditing } from './editing.ts';
import { NumberText } from './number-text.tsx';
import { strengthsOf } from './rule-draft.ts';

/** What happens in the game. Of a new rule all effects lie open, and one press chooses. */
export function Effect({ editing }: { editing: RuleEditing }) {
  const { declaration, draft, isNew, chooseEffect } = editing;
  const [isOpen, setOpen] = useState(isNew);
  const shown = { declaration, game: editing.game.game, value: draft.value.effect };
  const choose = (effect: string) => {
    chooseEffect(effect);
    setOpen(false);
  };
  return (
    <section class="sheet-part sheet-effect">
      <h3>何が起きるか</h3>
      <ChosenEffect {...shown} isOpen={isOpen} onPress={() => setOpen(!isOpen)} />
      {isOpen && <EffectPicker {...shown} onChange={choose} />}
      <Strengths key={shown.value} editing={editing} />
    </section>
  );
}

function Strengths({ editing: { declaration, draft, change } }: { editing: RuleEditing }) {
  const { effect, params = {} } = draft.value;
  const strengths = strengthsOf(effectOf(declaration, effect));
  if (strengths.length === 0) return null;
  // What has no field here may have been set at the computer.
  const set = (key: string, value: number | null) => {
    const { [key]: _, ...others } = params;
    change({ params: value === null ? others : { ...others, [key]: value } });
  };
  return (
    <div class="sheet-strength">
      <h4>
        強さ<small>（空欄＝ゲームの標準）</small>
      </h4>
      {strengths.map(({ k, label, type, unit = '', def, min, max, step }) => {
        const value = numberOr(params[k], null);
        if (type === 'check') {
          return (
            <TickBox key={k} label={label || k} on={Number(value) >= 1} onChange={(isOn) => set(k, isOn ? 1 : null)} />
          );
        }
        return (
          <div key={k}>
            <NumberText
              label={unit ? `${label || k}（${unit}）` : label || k}
              placeholder={String(def ?? '')}
              min={min}
              max={max}
              step={step}
              value={value}
              onChange={(number) => set(k, number)}
            />
            <p class="field-note">{`${min}〜${max}${unit}`}</p>
          </div>
        );
      })}
    </div>
  );
}
