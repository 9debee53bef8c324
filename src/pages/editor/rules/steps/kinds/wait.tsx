import { numberOr } from '../../../../../rules/values.ts';
import { NumberField } from '../../../ui/index.ts';
import type { StepKind } from '../step-kind.ts';

export const wait = {
  name: () => '待機',
  offer: null,
  Fields: ({ step, onChange }) => (
    <>
      <NumberField
        bare
        label="待つ秒数"
        min={0.1}
        max={3600}
        step={0.1}
        value={numberOr(step.sec, 3)}
        onChange={(seconds) => onChange({ ...step, sec: seconds })}
      />
      <span class="step-word">秒</span>
    </>
  ),
} satisfies StepKind;

export const newWait = () => ({ type: 'wait', sec: 3 });
