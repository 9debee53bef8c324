import { isKeyOf } from '../../../../rules/values.ts';
import type { DeviceForm } from './device-form.ts';
import { AddMinecraft, minecraftKind } from './minecraft-form.tsx';
import { isIdle, minecraftBody, minecraftStep } from './minecraft-steps.ts';
import { AddSwitchbot, switchbotKind, switchbotProblem } from './switchbot-form.tsx';
import { switchbotBody, switchbotStep } from './switchbot-steps.ts';

/** Without a form a device can be chosen, and not yet be saved. */
export const DEVICES: Readonly<Record<string, { label: string; form?: DeviceForm }>> = {
  minecraft: {
    label: 'Minecraft',
    form: { kindOf: minecraftKind, Add: AddMinecraft, bodyOf: minecraftBody, saved: minecraftStep, isIdle },
  },
  switchbot: {
    label: 'SwitchBot',
    form: {
      kindOf: switchbotKind,
      Add: AddSwitchbot,
      bodyOf: switchbotBody,
      saved: switchbotStep,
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
