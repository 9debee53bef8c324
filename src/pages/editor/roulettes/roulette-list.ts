import type { WebRoulette } from '../../../rules/editor-records.ts';
import { normalizeGiftName } from '../../../rules/matching/trigger-match.ts';
import { askFor } from '../saving/request.ts';
import { createStore } from '../saving/store.ts';
import { currentSetId } from '../sets/index.ts';

export const rouletteList = createStore<readonly WebRoulette[]>((setId) =>
  askFor(
    `/api/web/roulettes?setId=${setId}`,
    ({ roulettes = [] }: { roulettes?: readonly WebRoulette[] }) => roulettes,
  ),
);
/** Null until those of the open set are read: a step's roulette is not gone because nobody has looked. */
export const { value: roulettes, state: roulettesState } = rouletteList;

export async function loadRoulettes(): Promise<boolean> {
  return currentSetId.value !== null && rouletteList.read(String(currentSetId.value));
}

/** Whether the gift that sets off a spin can be its result: then the rule fires again. */
export function rouletteLoops(giftName: string, rouletteId: unknown): boolean {
  const roulette = roulettes.value?.find(({ id }) => String(id) === String(rouletteId));
  const name = normalizeGiftName(giftName);
  return name !== '' && roulette?.mode === 'gifts' && roulette.gifts.some((gift) => normalizeGiftName(gift) === name);
}
