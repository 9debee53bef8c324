import { effects } from '../records/effect-list.ts';

/** By which an effect in the list and its frames on the screen are matched. */
const COLOURS = ['#f5c518', '#ff7ab6', '#5fd3ff', '#7ee787', '#ffa657', '#d2a8ff', '#ff6b6b', '#4dd4ac'] as const;

/** A new effect has that of the place which it will get. */
export function colourOf(id: number | null): string {
  const all = effects.value ?? [];
  const place = all.findIndex((effect) => effect.id === id);
  return COLOURS[(place === -1 ? all.length : place) % COLOURS.length] as string;
}
