import type { Step } from '../../../../rules/records.ts';
import type { StepType } from '../../../../rules/steps.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import { captcha } from './kinds/captcha.tsx';
import { command } from './kinds/command.tsx';
import { drawKind } from './kinds/draws.tsx';
import { game, webgame } from './kinds/games.tsx';
import { roblox } from './kinds/roblox.tsx';
import { goal, multiplier, roulette, win } from './kinds/stream.tsx';
import { switchbot, switchbotScene } from './kinds/switchbot.tsx';
import { wait } from './kinds/wait.tsx';
import { pavlok } from './kinds/wristband.tsx';
import type { StepKind } from './step-kind.ts';

/** All kinds of steps, in the order in which they are offered. Those for a game in the browser the member site runs. */
export const STEP_KINDS: Readonly<Record<StepType | 'webgame', StepKind>> = {
  command,
  wait,
  pavlok,
  win,
  goal,
  multiplier,
  roulette,
  wheel: drawKind('wheel'),
  gacha: drawKind('gacha'),
  captcha,
  game,
  webgame,
  roblox,
  scene: switchbotScene,
};

/** What commands are called that go elsewhere than to Minecraft. */
export const COMMANDS_FOR = { switchbot, roblox };

/** A step of a newer version is shown as a command, and kept. */
export function kindOf({ type, target }: Step): StepKind {
  if (isKeyOf(STEP_KINDS, type) && type !== 'command') return STEP_KINDS[type];
  return isKeyOf(COMMANDS_FOR, target) ? COMMANDS_FOR[target] : command;
}
