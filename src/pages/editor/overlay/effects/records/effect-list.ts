import { keptList } from '../../../../../rules/shape.ts';
import { type Answer, askFor } from '../../../saving/request.ts';
import { createStore } from '../../../saving/store.ts';
import type { StoredEffect } from './effect.ts';
import { EFFECT } from './shapes.ts';

const { read, sentForm } = keptList(EFFECT);

export { sentForm };

export function askEffects(): Promise<Answer<readonly StoredEffect[]>> {
  return askFor('/api/web/effects', ({ effects }: { effects?: unknown }) => read(effects));
}

/** The streamer's effects as the member site has them. One further up is drawn in front of those below it. */
const list = createStore(askEffects);
export const { value: effects, state: effectsState, read: readEffects } = list;

export function findEffect(id: number | null): StoredEffect | undefined {
  return effects.peek()?.find((effect) => effect.id === id);
}

/** For whoever has the site change the same, and then reads the list: an answer that is on its way no longer counts. */
export function changeEffects(change: (all: readonly StoredEffect[]) => readonly StoredEffect[]): void {
  const all = list.value.peek();
  if (all) list.set(change(all));
}

/** The site has it so. A new one is the last. */
export function putEffect(effect: StoredEffect): void {
  const { is } = list.state.peek();
  changeEffects((all) =>
    findEffect(effect.id) ? all.map((one) => (one.id === effect.id ? effect : one)) : [...all, effect],
  );
  if (is === 'reading' || !effects.peek()) void readEffects();
}
