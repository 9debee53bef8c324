import { computed, effect } from '@preact/signals';
import type { WebAction, WebRoulette } from '../../../../rules/editor/rules.ts';
import { giftOf } from '../../../../rules/editor/web-action.ts';
import { normalizeGiftName, rouletteDisplayOf, rouletteModeOf } from '../../../../rules/matching/trigger-match.ts';
import type { RouletteItem } from '../../../../rules/records.ts';
import { keptList, listOf, nameOf, number, orNull, recordOf, text } from '../../../../rules/shape.ts';
import { type Answer, askFor } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { currentSetId } from '../../sets/my-sets/index.ts';

/** Older ones lack some fields. */
const ROULETTE = recordOf<WebRoulette>({
  id: number,
  name: nameOf,
  color: { read: (color) => text.read(color) || undefined, none: '#e74c3c' },
  mode: { read: rouletteModeOf, none: rouletteModeOf(undefined) },
  display: { read: rouletteDisplayOf, none: rouletteDisplayOf(undefined) },
  items: listOf(recordOf<RouletteItem>({ name: nameOf, pct: orNull(number), image: orNull(text) })),
  gifts: listOf(text),
});
const { read, sentForm } = keptList(ROULETTE);

export { sentForm };

export function askRoulettes(setId: number | string): Promise<Answer<readonly WebRoulette[]>> {
  return askFor(`/api/web/roulettes?setId=${setId}`, ({ roulettes: all }: { roulettes?: unknown }) => read(all));
}

export const rouletteList = createStore<readonly WebRoulette[]>(askRoulettes);
/** Null until those of the open set are read: a step's roulette is not gone because nobody has looked. */
export const { value: roulettes, state: roulettesState } = rouletteList;

export async function loadRoulettes(): Promise<boolean> {
  return currentSetId.value !== null && rouletteList.read(String(currentSetId.value));
}

/** Shows a change at once. It does nothing when the roulettes of another set are there by now. */
export function changeRoulettes(setId: number, change: (all: readonly WebRoulette[]) => readonly WebRoulette[]): void {
  if (roulettes.value && rouletteList.owner.value === String(setId)) rouletteList.set(change(roulettes.value));
}

/** Those that gifts can be put into. */
export const giftRoulettes = computed(() => (roulettes.value ?? []).filter(({ mode }) => mode !== 'items'));

/** The gift as the roulette names it; undefined when it isn't in there. */
export function giftIn({ gifts }: WebRoulette, giftName: string): string | undefined {
  const name = normalizeGiftName(giftName);
  return name === '' ? undefined : gifts.find((gift) => normalizeGiftName(gift) === name);
}

const giftRoulette = (rouletteId: unknown) => giftRoulettes.value.find(({ id }) => String(id) === String(rouletteId));

/** It has nothing to spin yet. */
export function lacksGifts(rouletteId: unknown): boolean {
  return giftRoulette(rouletteId)?.gifts.length === 0;
}

/** Whether the gift that sets off a spin can be its result: then the rule fires again. */
export function rouletteLoops(giftName: string, rouletteId: unknown): boolean {
  const roulette = giftRoulette(rouletteId);
  return roulette !== undefined && giftIn(roulette, giftName) !== undefined;
}

export function actionLoops(rule: WebAction): boolean {
  const spins = rule.steps?.filter((step) => step?.type === 'roulette') ?? [];
  return spins.some((step) => rouletteLoops(giftOf(rule), step?.rouletteTagId));
}

/** Tells which roulettes are deleted from now on, by their ids. Another set's are not gone. Gives the way to end it. */
export function watchDeleted(tell: (ids: readonly string[]) => void): () => void {
  let known: readonly WebRoulette[] = [];
  let owner = '';
  return effect(() => {
    const { value: now } = roulettes;
    const isSameSet = owner === rouletteList.owner.peek();
    const gone = now && isSameSet ? known.filter(({ id }) => !now.some((one) => one.id === id)) : [];
    known = now ?? [];
    owner = rouletteList.owner.peek();
    if (gone.length > 0) tell(gone.map(({ id }) => String(id)));
  });
}
