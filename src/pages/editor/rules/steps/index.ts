/** What a rule does, step by step. */
export { AddSteps } from './add-steps.tsx';
export { saveDrawnLists } from './kinds/draws.tsx';
export { LeaveRule } from './leave-rule.ts';
export { kindOf } from './step-kinds.ts';
export { StepList } from './step-list.tsx';
export { loadSteps, rowOf, type StepRow, stepsIn } from './step-rows.ts';
