import type { GameValues } from '../../../../rules/editor/browser-games.ts';
import { createHistory, type History } from '../../saving/history.ts';
import type { FrameItem } from './layout.ts';

/** What can be chosen for the whole layout. */
const CHOICES = ['frType', 'frCtl', 'frOri'];

const partOf = ({ id }: Pick<FrameItem, 'id'>) => `item ${id}`;

type Parts = Readonly<Record<string, unknown>>;

interface Steps extends Pick<History<Parts>, 'canUndo' | 'canRedo' | 'endStep'> {
  /** Belongs to the step that is open. */
  note(before: GameValues, after: GameValues): void;
  /** What is to be written. Null when there is no step. */
  undo(now: GameValues): Layout | null;
  redo(now: GameValues): Layout | null;
}

interface Layout {
  choices: GameValues;
  items: readonly FrameItem[];
}

/**
 * What was done to a layout on this device, item by item: another one may have moved the others since, and they stay where
 * they are by now.
 */
export function createSteps(itemsOf: (values: GameValues) => readonly FrameItem[]): Steps {
  const history = createHistory<Parts>({ mostSteps: 60 });

  function partsOf(values: GameValues): Parts {
    const items = itemsOf(values);
    const choices = CHOICES.map((name) => [name, values[name]]);
    return Object.fromEntries([
      ...choices,
      ['order', items.map(({ id }) => id)],
      ...items.map((item) => [partOf(item), item]),
    ]);
  }

  function layoutWith(parts: Parts | null, now: GameValues): Layout | null {
    if (!parts) return null;
    const items = itemsOf(now);
    const kept = items.flatMap((item) => (partOf(item) in parts ? asItem(parts[partOf(item)]) : item));
    const choices = Object.fromEntries(CHOICES.filter((name) => name in parts).map((name) => [name, parts[name]]));
    const order = parts.order as readonly string[] | undefined;
    if (!order) return { choices, items: kept };
    const back = order
      .filter((id) => !items.some((item) => item.id === id))
      .flatMap((id) => asItem(parts[partOf({ id })]));
    return { choices, items: inOrder([...kept, ...back], order) };
  }

  return {
    canUndo: history.canUndo,
    canRedo: history.canRedo,
    endStep: history.endStep,
    note(before, after) {
      const [former, parts] = [partsOf(before), partsOf(after)];
      const names = Object.keys({ ...former, ...parts });
      const changed = names.filter((name) => JSON.stringify(former[name]) !== JSON.stringify(parts[name]));
      history.note(former, Object.fromEntries(changed.map((name) => [name, parts[name]])));
    },
    undo: (now) => layoutWith(history.undo(), now),
    redo: (now) => layoutWith(history.redo(), now),
  };
}

const asItem = (part: unknown) => (part ? [part as FrameItem] : []);

/** What the order doesn't know stays in front of what it lies on. */
function inOrder(items: readonly FrameItem[], order: readonly string[]): readonly FrameItem[] {
  let last = -1;
  const placed = items.map((item) => {
    last = order.includes(item.id) ? order.indexOf(item.id) : last;
    return { item, at: last };
  });
  return placed.sort((one, other) => one.at - other.at).map(({ item }) => item);
}
