import type { ComponentType } from 'preact';
import type { Step } from '../../../../rules/records.ts';
import type { StepKind } from '../../../editor/rules/steps/step-kind.ts';

/** What can run a rule that is made here, and the steps that it knows. */
export interface DeviceForm {
  kindOf(step: Step): StepKind;
  /** The buttons below the steps. */
  Add: ComponentType<AddProps>;
  /** The steps as the rule keeps them. */
  bodyOf(steps: readonly Step[]): StepsBody;
  /** One step as the rule keeps it. Null: it would do nothing. */
  saved(step: Step): Step | null;
  /** Nothing would happen, and the streamer is asked about it. */
  isIdle(body: StepsBody): boolean;
  /** What can't be chosen just now, and why. Or nothing. */
  problem?(): string;
}

export interface AddProps {
  onAdd(step: Step): unknown;
}

/** Both are always named: what a rule no longer has must go. */
export interface StepsBody {
  steps: readonly Step[] | undefined;
  commands: readonly string[] | undefined;
}
