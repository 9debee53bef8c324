import { effect, signal } from '@preact/signals';
import { signInFirst } from '../../frame/place.ts';
import { setTopTab } from '../../frame/tabs.ts';
import { isOnAir, live } from '../../live/connection/index.ts';
import { remember, remembered } from '../../saving/browser-storage.ts';
import { type NextStep, setHomeView } from '../home/index.ts';
import { goTo, road } from './guide.ts';
import { progress, setStyle } from './progress.ts';
import { flowSteps, START_STEPS, type StepId } from './road.ts';

/** The ways into the guide, and who is still shown one. */

const CONNECTED = 'qvrHomeConnected';

/** From any place of the page. */
export function flowGoStep(id: StepId): void {
  if (!flowSteps(progress.peek()).includes(id)) {
    const style = (['game', 'overlay'] as const).find((one) => flowSteps({ onPhone: false, style: one }).includes(id));
    if (style) setStyle(style);
  }
  setTopTab('home');
  setHomeView('guide');
  goTo(id);
}

const hasBeenLive = signal(false);

/** Whoever was live once knows the way. To press the button before the live has begun is no live. */
export function followFirstLive(): void {
  hasBeenLive.value = remembered(CONNECTED) === '1';
  effect(() => {
    if (!isOnAir(live.value)) return;
    hasBeenLive.value = true;
    remember(CONNECTED, '1');
  });
}

export function homeFlowNext(): NextStep | null {
  const { current, done, total } = road.value;
  if (hasBeenLive.value || !current) return null;
  const { title, text } = START_STEPS[current];
  const way =
    current === 'login'
      ? { button: 'ログインする', onPress: () => signInFirst('login') }
      : { button: 'はじめにで続ける', onPress: () => flowGoStep(current) };
  return { title, text, ...way, done, total };
}
