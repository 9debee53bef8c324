import type { ComponentType } from 'preact';
import type { Step } from '../../../../rules/records.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import type { StepKind } from '../../../editor/rules/steps/step-kind.ts';
import { AddMinecraft, minecraftKind } from './minecraft-form.tsx';
import { isIdle, minecraftBody } from './minecraft-steps.ts';
import { AddSwitchbot, switchbotKind, switchbotProblem } from './switchbot-form.tsx';
import { switchbotBody } from './switchbot-steps.ts';

/** What can run a rule that is made here, and the steps that it knows. */
export interface DeviceForm {
  kindOf(step: Step): StepKind;
  /** The buttons below the steps. */
  Add: ComponentType<AddProps>;
  /** The steps as the rule keeps them. */
  bodyOf(steps: readonly Step[]): StepsBody;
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

/** Without a form a device can be chosen, and not yet be saved. */
export const DEVICES: Readonly<Record<string, { label: string; form?: DeviceForm }>> = {
  minecraft: {
    label: 'Minecraft',
    form: { kindOf: minecraftKind, Add: AddMinecraft, bodyOf: minecraftBody, isIdle },
  },
  switchbot: {
    label: 'SwitchBot',
    form: {
      kindOf: switchbotKind,
      Add: AddSwitchbot,
      bodyOf: switchbotBody,
      isIdle: () => false,
      problem: switchbotProblem,
    },
  },
  pavlok: { label: 'Pavlok' },
  gtav: { label: 'gtav' },
};

export function formOf(device: string): DeviceForm | null {
  return (isKeyOf(DEVICES, device) && DEVICES[device]?.form) || null;
}
