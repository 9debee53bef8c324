import { numberOr } from '../../../../rules/values.ts';
import { NumberField } from '../../ui/index.ts';
import type { StepKind } from '../step-kind.ts';

export const wait = {
  owns: ({ type }) => type === 'wait',
  name: () => '待機',
  create: () => ({ type: 'wait', sec: 3 }),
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
