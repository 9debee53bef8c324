import { asList } from '../../../../rules/values.ts';
import { askFor } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import type { StoredEffect } from './effect.ts';

/** The streamer's effects as the member site has them. One further up is drawn in front of those below it. */
const list = createStore<readonly StoredEffect[]>(() =>
  askFor('/api/web/effects', ({ effects }: { effects?: unknown }) => asList(effects) as readonly StoredEffect[]),
);
export const { value: effects, state: effectsState, read: readEffects } = list;

export function findEffect(id: number | null): StoredEffect | undefined {
  return effects.peek()?.find((effect) => effect.id === id);
}

/** The site has taken it, or will. A new one is the last. */
export function putEffect(effect: StoredEffect): void {
  changeEffects((all) =>
    findEffect(effect.id) ? all.map((one) => (one.id === effect.id ? effect : one)) : [...all, effect],
  );
}

export function changeEffects(change: (all: readonly StoredEffect[]) => readonly StoredEffect[]): void {
  const { is } = list.state.peek();
  const all = list.value.peek();
  if (all) list.set(change(all));
  // An answer that is on its way may be older.
  if (!all || is === 'reading') void readEffects();
}
