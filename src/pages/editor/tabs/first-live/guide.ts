import { computed, signal } from '@preact/signals';
import { createRef } from 'preact';
import { channelOf, offeredSites } from '../../account/index.ts';
import { place } from '../../frame/place.ts';
import { isConnecting, isOnAir, live, returningSites } from '../../live/connection/index.ts';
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

/** Until then, the choice that was made is looked at, or what came of it is read. */
const SEEN_MS = 280;
export const READ_MS = 550;

export const guideBlock = createRef<HTMLElement>();

export const firstSite = computed(() => (place.isGuest ? undefined : offeredSites.find(channelOf)));
export const facts = computed<Facts>(() => ({
  ...progress.value,
  isGuest: place.isGuest,
  hasProgram: place.inProgram,
  hasSite: firstSite.value !== undefined,
  isLive: isOnAir(live.value) || isConnecting(live.value) || returningSites(live.value).length > 0,
}));
export const road = computed(() => flowState(facts.value));

/** One that the streamer went to, perhaps done or not yet due. */
const opened = signal<StepId | null>(null);
/** Guests and phones see the whole way in a list, in which the next thing to do opens by itself. */
const isWholeSeen = place.isGuest || place.onPhone;
/** Null when all is done. */
export const shownStep = computed(() => {
  const { value: id } = opened;
  return id && flowSteps(facts.value).includes(id) ? id : road.value.current;
});

/** By the streamer's own hand, perhaps to the step that is shown already: then what is seen of the page may move as well. */
export const hasMoved = signal(false);

export function goTo(id: StepId | null): void {
  hasMoved.value = true;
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
  goTo(isWholeSeen ? null : stopBeside(id, 'on', facts.peek()));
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
