import type { WebAction } from '../../../../rules/editor/rules.ts';
import { textOf } from '../../../../rules/text.ts';
import { currentPick } from '../../devices/pc-games/index.ts';
import { resolveActionImage } from '../media/index.ts';

/** A rule's own picture, else that of what it does in a browser game. */
export function pictureOf({ image, steps = [] }: Pick<WebAction, 'image' | 'steps'>): string | null {
  return resolveActionImage(image) ?? webGameStepImage(steps);
}

function webGameStepImage(steps: NonNullable<WebAction['steps']>): string | null {
  const step = steps.find((one) => one?.type === 'webgame' && one.game && one.pick);
  if (!step) return null;
  const image = (pick: unknown) => resolveActionImage(`wg:${textOf(step.game)}:${textOf(pick)}`);
  return image(step.pick) ?? image(currentPick(step).pick);
}
