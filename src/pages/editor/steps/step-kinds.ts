import type { Step } from '../../../rules/records.ts';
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

/** All kinds of steps. The first one that owns a stored step has it, so the order counts, and "command" takes the rest. */
export const STEP_KINDS = {
  switchbotScene,
  switchbot,
  roblox,
  pavlok,
  wheel: drawKind('wheel'),
  gacha: drawKind('gacha'),
  captcha,
  game,
  webgame,
  wait,
  goal,
  win,
  roulette,
  multiplier,
  command,
} satisfies Record<string, StepKind>;

export function kindOf(step: Step): StepKind {
  return Object.values<StepKind>(STEP_KINDS).find(({ owns }) => owns(step)) ?? command;
}
