import { computed, effect, signal } from '@preact/signals';
import { createRef } from 'preact';
import { channelOf, offeredSites } from '../account/index.ts';
import { setTopTab } from '../frame/tabs.ts';
import { type NextStep, setHomeView } from '../home/index.ts';
import { isConnecting, isOnAir, live, returningSites } from '../live/index.ts';
import { remember, remembered } from '../saving/browser-storage.ts';
import { mark, progress, setStyle } from './progress.ts';
import {
  entryOf,
  type Facts,
  flowState,
  flowSteps,
  START_STEPS,
  type StepId,
  type Style,
  stepDone,
  stopBeside,
} from './road.ts';

/** Which step the guide shows, and how the streamer goes from one to the next. */

const CONNECTED = 'qvrHomeConnected';
/** Until then, the choice that was made is looked at, or what came of it is read. */
const SEEN_MS = 280;
export const READ_MS = 550;

export const guideBlock = createRef<HTMLElement>();

export const firstSite = computed(() => offeredSites.find(channelOf));
export const facts = computed<Facts>(() => ({
  ...progress.value,
  hasSite: firstSite.value !== undefined,
  isLive: isOnAir(live.value) || isConnecting(live.value) || returningSites(live.value).length > 0,
}));
export const road = computed(() => flowState(facts.value));

/** One that the streamer went to, perhaps done or not yet due. */
const opened = signal<StepId | null>(null);
/** Null when all is done. */
export const shownStep = computed(() => {
  const { value: id } = opened;
  return id && flowSteps(facts.value.style).includes(id) ? id : road.value.current;
});

export function goTo(id: StepId | null): void {
  // The step to do stays open by itself, and makes room for the next as soon as it is done.
  opened.value = id === road.peek().current ? null : id;
  const { current: block } = guideBlock;
  if (block && block.getBoundingClientRect().top < 0) block.scrollIntoView({ behavior: 'smooth' });
}

export function goBackFrom(id: StepId): void {
  const before = stopBeside(id, 'back', facts.peek());
  if (before) goTo(before);
}

export function goOnFrom(id: StepId): void {
  if (!stepDone(id, facts.peek())) {
    if (!START_STEPS[id].isManual) return;
    mark(id, true);
  }
  goTo(stopBeside(id, 'on', facts.peek()));
}

export function openGroup(steps: readonly StepId[]): void {
  goTo(entryOf(steps, facts.peek()));
}

/** Keeps a step on the screen while what is done there would end it. */
export function stayAt(id: StepId): void {
  if (shownStep.peek() === id) opened.value = id;
}

/** Goes on after a choice, unless the streamer has gone elsewhere by then. */
export function goOnSoon(id: StepId, afterMs = SEEN_MS): void {
  stayAt(id);
  setTimeout(() => shownStep.peek() === id && goOnFrom(id), afterMs);
}

export function flowPickStyle(style: Style): void {
  stayAt('style');
  setStyle(style);
  goOnSoon('style');
}

/** From any place of the page. */
export function flowGoStep(id: StepId): void {
  if (!flowSteps(progress.peek().style).includes(id)) {
    const style = (['game', 'overlay'] as const).find((one) => flowSteps(one).includes(id));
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
  return { title, text, button: 'はじめにで続ける', onPress: () => flowGoStep(current), done, total };
}
