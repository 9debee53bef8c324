import type { WebAction } from '../../../../rules/editor/rules.ts';
import type { Step } from '../../../../rules/records.ts';
import { deviceOf } from '../../../../rules/steps.ts';
import { isRecord } from '../../../../rules/values.ts';

/** A step in the rule window. Its key stays with it when it is moved, and so does the caret in its fields. */
export interface StepRow {
  key: number;
  step: Step;
}

let lastKey = 0;

export function rowOf(step: Step): StepRow {
  return { key: ++lastKey, step };
}

/** A rule from before there were steps has commands. */
export function loadSteps(rule: Pick<WebAction, 'steps' | 'commands' | 'device'> | null): StepRow[] {
  if (!rule) return [];
  const steps = rule.steps?.length ? rule.steps : rule.commands.map((command) => ({ type: 'command', command }));
  const device = deviceOf(rule);
  const isForAll = device === 'minecraft' || device === 'mix';
  return steps.filter(isRecord).map((step) => rowOf(isForAll ? withoutDefault(step) : { ...step, target: device }));
}

/** The member site's other word for Minecraft. In a rule for several devices nobody would run such a step. */
function withoutDefault(step: Step): Step {
  const { target, ...rest } = step;
  return target === 'default' ? rest : step;
}

export function stepsIn(rows: readonly StepRow[]): Step[] {
  return rows.map(({ step }) => step);
}

/** Right behind the one that is copied. */
export function copyRow(rows: readonly StepRow[], key: number): StepRow[] {
  return rows.flatMap((row) => (row.key === key ? [row, rowOf(row.step)] : row));
}

export function removeRow(rows: readonly StepRow[], key: number): StepRow[] {
  return rows.filter((row) => row.key !== key);
}

export function changeRow(rows: readonly StepRow[], key: number, step: Step): StepRow[] {
  return rows.map((row) => (row.key === key ? { key, step } : row));
}
