import type { WebRoulette } from '../../../rules/editor-records.ts';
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
