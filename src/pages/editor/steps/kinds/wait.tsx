import { textOf } from '../../../../rules/text.ts';
import { TextField } from '../../ui/index.ts';
import type { StepKind } from '../step-kind.ts';

export const wait: StepKind = {
  owns: ({ type }) => type === 'wait',
  name: () => '待機',
  create: () => ({ type: 'wait', sec: 3 }),
  Fields: ({ step, onChange }) => (
    <>
      <TextField
        bare
        dense
        label="待つ秒数"
        value={textOf(step.sec ?? 3)}
        onChange={(text) => onChange({ ...step, sec: text })}
      />
      秒
    </>
  ),
};
