import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { GameValues } from '../../../../rules/editor/browser-games.ts';
import type { History } from '../../saving/history.ts';
import {
  allowedBox,
  type Box,
  type FrameItem,
  type FrameShape,
  gamePlace,
  isOverlay,
  itemsOf,
  newLayout,
  type Orientation,
  shownItems,
  storedItems,
} from './layout.ts';
import { createSteps } from './steps.ts';

/** Where a layout is kept: in the settings of a set's game, or by the site's own picture screen. */
export interface FrameHost {
  shape: FrameShape;
  /** The whole record that the layout is in. */
  values: ReadonlySignal<GameValues>;
  /** On screen at once, and saved. A field that is undefined is taken out. */
  write(fields: GameValues): void;
}

/**
 * One layout while it is being changed. The stage, the stacking list and the sheet to add from are all given this, and know
 * neither the record nor each other:
 *
 * - Draw what `shown` says, and mark what is `selected`.
 * - `change` for whatever is done in one go: another order, an item more or less, one that is hidden. Build the new list from
 *   `items`, which also holds what isn't shown.
 * - While a slider or a finger holds something, `preview` with each movement, and `savePreview` when it is let go.
 */
export interface FrameEditing extends Pick<History<GameValues>, 'canUndo' | 'canRedo'> {
  readonly shape: FrameShape;
  /** The whole record. */
  readonly values: ReadonlySignal<GameValues>;
  /** From the back to the front. */
  readonly items: ReadonlySignal<readonly FrameItem[]>;
  /** The same without the walking stick, as long as nobody walks with it. Hidden overlays are among them. */
  readonly shown: ReadonlySignal<readonly FrameItem[]>;
  /** The id of one that is shown, or empty. */
  readonly selected: ReadonlySignal<string>;
  /** What is held, and where it is now. */
  readonly held: ReadonlySignal<Pick<FrameItem, 'id' | 'box'> | null>;
  /** Only marks it. Empty for none. */
  select(id: string): void;
  /** On screen at once, one step for "戻す", and saved. */
  change(items: readonly FrameItem[]): void;
  /** Moves one item on the stage, as far as it may go, and draws nothing else. No step, and nothing is saved. */
  preview(id: string, box: Box): void;
  /** Takes what was previewed into the layout, and saves it. All that is one step, up to `endStep`, `select` or `change`. */
  savePreview(): void;
  endStep(): void;
  /** How the game stands. It goes back to its first place there. */
  turn(frOri: Orientation): void;
  /** Everything takes its place in another layout. */
  layOut(frType: string): void;
  undo(): void;
  redo(): void;
}

export function createFrameEditing({ shape, values, write }: FrameHost): FrameEditing {
  const steps = createSteps((record) => itemsOf(record, shape));
  const items = computed(() => itemsOf(values.value, shape));
  const shown = computed(() => shownItems(items.value, values.value));
  const own = shape.isGame ? 'game' : '';
  const chosen = signal(own);
  const held = signal<Pick<FrameItem, 'id' | 'box'> | null>(null);

  const stored = (changed: readonly FrameItem[]) => storedItems(values.peek(), changed);

  /** Writes fields as a part of the undo step that is open. */
  function show(fields: GameValues) {
    steps.note(values.peek(), { ...values.peek(), ...fields });
    write(fields);
  }
  function step(fields: GameValues) {
    steps.endStep();
    show(fields);
    steps.endStep();
  }

  function go(way: 'undo' | 'redo') {
    const layout = steps[way](values.peek());
    if (layout) write({ ...layout.choices, frItems: stored(layout.items) });
  }

  return {
    shape,
    values,
    items,
    shown,
    selected: computed(() => (shown.value.some(({ id }) => id === chosen.value) ? chosen.value : own)),
    held,
    canUndo: steps.canUndo,
    canRedo: steps.canRedo,
    endStep: steps.endStep,
    select(id) {
      steps.endStep();
      chosen.value = id;
    },
    change: (changed) => step({ frItems: stored(changed) }),
    preview(id, box) {
      held.value = { id, box: allowedBox({ id }, box, values.peek(), shape) };
    },
    savePreview() {
      const moved = held.peek();
      if (!moved) return;
      // The stage puts back what it has moved by itself, and then draws the new layout.
      held.value = null;
      show({ frItems: stored(items.peek().map((item) => (item.id === moved.id ? { ...item, ...moved } : item))) });
    },
    turn(frOri) {
      const box = gamePlace({ ...values.peek(), frOri }, shape);
      const turned = items.peek().map((item) => (item.id === 'game' ? { ...item, box } : item));
      step({ frOri, frItems: stored(turned) });
    },
    layOut(frType) {
      const before = items.peek();
      const laidOut = newLayout({ ...values.peek(), frType }, shape, before.filter(isOverlay));
      // The walking stick stays where the streamer's thumb is used to it.
      const stick = before.find(({ id }) => id === 'stick');
      step({ frType, frItems: stored(laidOut.map((item) => (item.id === 'stick' ? (stick ?? item) : item))) });
    },
    undo: () => go('undo'),
    redo: () => go('redo'),
  };
}
