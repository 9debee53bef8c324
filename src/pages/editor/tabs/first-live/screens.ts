import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import type { StepId } from './road.ts';
import { ConnectStep } from './steps/connect-step.tsx';
import { GameStep } from './steps/game-step.tsx';
import { PasteStep, PickOverlaysStep, SetOverlaysStep } from './steps/overlay-steps.tsx';
import { SetStep } from './steps/set-step.tsx';
import { SiteStep } from './steps/site-step.tsx';
import { StyleStep } from './steps/style-step.tsx';

/** What is done in each step. `isLong`: the way on stands below it too. One without a screen is done by itself. */
export type Screens = Readonly<Partial<Record<StepId, { view: ComponentType; isLong?: true }>>>;

const shown = signal<Screens>({
  style: { view: StyleStep },
  svc: { view: SiteStep, isLong: true },
  game: { view: GameStep, isLong: true },
  gameset: { view: SetStep, isLong: true },
  gameov: { view: SetOverlaysStep, isLong: true },
  ovpick: { view: PickOverlaysStep },
  paste: { view: PasteStep, isLong: true },
  connect: { view: ConnectStep, isLong: true },
});
export const screens: ReadonlySignal<Screens> = shown;

/** For the member site's page, where there is more to do. */
export function registerScreens(more: Screens): void {
  shown.value = { ...shown.peek(), ...more };
}
