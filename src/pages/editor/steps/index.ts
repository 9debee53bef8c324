/** What a rule does, step by step. */
export { AddSteps } from './add-steps.tsx';
export { LeaveRule } from './leave-rule.ts';
export { MOST_SECONDS, type Repeated, type Repeats, stepChipLabels } from './repeats.ts';
export type { StepKind, StepProps } from './step-kind.ts';
export { kindOf, STEP_KINDS } from './step-kinds.ts';
export { StepList } from './step-list.tsx';
export { changeRow, copyRow, loadSteps, removeRow, rowOf, type StepRow, stepsIn } from './step-rows.ts';
