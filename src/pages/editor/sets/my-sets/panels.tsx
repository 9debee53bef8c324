import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { Guarded } from '../../ui/index.ts';

/**
 * What features show in an open set (above all the rest, in the middle, or in the column beside it), and around the cards
 * of all sets.
 */
export interface SetPanel {
  place: 'top' | 'main' | 'side' | 'above-cards' | 'below-cards';
  /** What it is to the streamer: "アクション一覧". */
  name: string;
  /** While it says itself what the set needs, no hint beside it does. */
  tellsNeeds?: ReadonlySignal<boolean>;
  /** Drawn anew for each set that is opened. */
  view: ComponentType;
}

const panels = signal<readonly SetPanel[]>([]);

/** In each place they stand in the order in which they were registered. `before`: the name of one that comes after it. */
export function registerPanel(panel: SetPanel, before?: string): void {
  const { value: known } = panels;
  const next = known.findIndex(({ name }) => name === before);
  panels.value = next < 0 ? [...known, panel] : [...known.slice(0, next), panel, ...known.slice(next)];
}

export const areNeedsTold = computed(() => panels.value.some(({ tellsNeeds }) => tellsNeeds?.value));

export function Panels({ place }: Pick<SetPanel, 'place'>) {
  const here = panels.value.filter((panel) => panel.place === place);
  if (here.length === 0) return null;
  return (
    <div class={`set-panels set-panels-${place}`}>
      {here.map(({ name, view: View }) => (
        <Guarded key={name} name={name}>
          <View />
        </Guarded>
      ))}
    </div>
  );
}
