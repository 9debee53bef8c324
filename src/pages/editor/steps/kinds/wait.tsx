import { numberOr } from '../../../../rules/values.ts';
import { NumberField } from '../../ui/index.ts';
import type { StepKind } from '../step-kind.ts';

export const wait: StepKind = {
  owns: ({ type }) => type === 'wait',
  name: () => '待機',
  create: () => ({ type: 'wait', sec: 3 }),
  Fields: ({ step, onChange }) => (
    <NumberField
      bare
      label="待つ秒数"
      unit="秒"
      min={0.1}
      max={3600}
      step={0.1}
      value={numberOr(step.sec, 3)}
      onChange={(seconds) => onChange({ ...step, sec: seconds })}
    />
  ),
};
