import { effect } from '@preact/signals';
import type { MyScreenAspect } from '../../../../../rules/records.ts';
import { onServerEvent } from '../../../frame/server-events.ts';
import { remember, remembered } from '../../../saving/browser-storage.ts';
import { noteRead } from '../../../saving/line.ts';
import { createNewestWrite } from '../../../saving/newest-write.ts';
import { changeListed, isOpened } from '../records/actions.ts';
import type { StoredEffect, StoredItem } from '../records/effect.ts';
import { effects, effectsState, readEffects } from '../records/effect-list.ts';
import { changeItems, opened } from '../records/opened.ts';
import { mediumOf } from '../records/words.ts';
import { hasFrame, isInMiddle, withFittedFrame } from './fit.ts';
import { knownSizeOf, sizeOf } from './medium-size.ts';
import { myLayout, readMyLayout } from './my-layout.ts';

/**
 * When a wide screen goes on stream in place of an upright one, or the other way round, all effects get their frames for
 * it, whether anybody looks at them or not. Frames that the streamer has moved stay.
 */

/** The screen that all frames have their shape for. */
const STORED = 'fxFittedFor';
const ALL = 0;

export function followScreen(): void {
  // Also as soon as the page has its line.
  onServerEvent('setsChanged', readMyLayout);
  effect(() => {
    if (myLayout.value) void fitToScreen();
  });
}

async function fitToScreen(): Promise<void> {
  const aspect = myLayout.peek()?.aspect;
  if (!aspect || aspect === remembered(STORED)) return;
  const isDone = await fitEffects(ALL, aspect);
  if (isDone !== null) noteRead(fitToScreen, { ok: isDone, status: 0 });
}

/** False when some of them may still have the shape for the other screen. */
const fitEffects = createNewestWrite(async (_all, aspect: MyScreenAspect) => {
  // Until it is done they have some for the one, some for the other.
  remember(STORED, null);
  const first = await readNewest();
  if (!first) return false;
  // One after another: the streamer's own presses go first.
  for (const item of first.flatMap(({ items }) => items)) if (isPerhapsUntouched(item)) await sizeOf(item);

  // That may have taken a while, and what is saved now is the whole effect.
  const all = await readNewest();
  if (!all) return false;
  const fitted = <Item extends StoredItem>(item: Item) => withFittedFrame(item, aspect, knownSizeOf(item));
  await opened.peek()?.record.read();
  changeItems((items) => items.map(fitted));
  let isDone = true;
  for (const effect of all) {
    const { items } = effect;
    if (items.some((item) => isPerhapsUntouched(item) && !knownSizeOf(item))) isDone = false;
    if (isOpened(effect) || items.every((item) => fitted(item) === item)) continue;
    const answer = await changeListed(effect, { items: items.map(fitted) });
    if (answer?.ok === false) isDone = false;
  }
  if (isDone) remember(STORED, aspect);
  return isDone;
});

function isPerhapsUntouched(item: StoredItem): boolean {
  return hasFrame(item) && mediumOf(item) !== undefined && isInMiddle(item.rect);
}

async function readNewest(): Promise<readonly StoredEffect[] | null> {
  // False also means that somebody else has begun to read them since.
  while (!(await readEffects())) if (effectsState.peek().is === 'failed') return null;
  return effects.peek();
}
