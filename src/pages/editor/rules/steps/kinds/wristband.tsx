import { numberOr } from '../../../../../rules/values.ts';
import { boot } from '../../../boot.ts';
import { NumberField, Select } from '../../../ui/index.ts';
import { REPEATS } from '../repeats.ts';
import type { StepKind } from '../step-kind.ts';

const MOST_IN_A_ROW = 20;
const STIMULI = [
  { value: 'zap', label: '電気' },
  { value: 'beep', label: '音' },
  { value: 'vibe', label: '振動' },
];

export const pavlok = {
  name: () => 'Pavlok',
  offer: {
    tab: 'real',
    label: 'Pavlok',
    note: '電気ショック',
    icon: 'bolt',
    isOffered: () => boot.STUDIO_PAVLOK,
    create: () => ({ type: 'pavlok', target: 'pavlok', stimulus: 'zap', value: 30 }),
  },
  repeats: { ...REPEATS, most: () => MOST_IN_A_ROW },
  Fields: ({ step, onChange }) => (
    <Select
      bare
      dense
      label="刺激"
      value={step.stimulus}
      options={STIMULI}
      onChange={(stimulus) => onChange({ ...step, stimulus })}
    />
  ),
  Panel: ({ step, onChange }) => (
    <NumberField
      label="強さ（1〜100）"
      min={1}
      max={100}
      value={numberOr(step.value, 30)}
      onChange={(value) => onChange({ ...step, value })}
    />
  ),
} satisfies StepKind;
