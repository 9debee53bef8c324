import type { CardField, CardValues } from '../../../../../rules/overlay/card-definition.ts';
import { type Draw, type DrawItem, type DrawType, drawIn, type Templates } from './templates.ts';

/**
 * Items have no ids, and yet something hangs on them: what rules do when one is drawn. So each has a mark on this page. It
 * stays when the item is changed or moves, comes back with it by an undo, and is never stored.
 */
export type Marks = readonly (readonly symbol[])[];

/** A card's three lists, and the object that holds them. */
interface Lists {
  held: object;
  sets: Templates['sets'];
}

const known = new WeakMap<object, Marks>();

/** `former`: what the lists were made of, or come closest to. */
function marksOf({ held, sets }: Lists, former?: Lists): Marks {
  const own = known.get(held);
  if (own) return own;
  const before = former && marksOf(former);
  const marks = sets.map((items, list) => carried(former?.sets[list] ?? [], before?.[list] ?? [], items));
  known.set(held, marks);
  return marks;
}

type IsSame = (one: DrawItem, other: DrawItem) => boolean;

function carried(before: readonly DrawItem[], marks: readonly symbol[], after: readonly DrawItem[]): symbol[] {
  const places = after.map(() => -1);
  const match = (isSame: IsSame, isInPlace = false) => {
    for (const [place, item] of after.entries()) {
      if (places[place] !== -1) continue;
      places[place] = before.findIndex(
        (one, at) => !places.includes(at) && (!isInPlace || at === place) && isSame(one, item),
      );
    }
  };
  match((one, other) => one === other);
  match((one, other) => JSON.stringify(one) === JSON.stringify(other));
  if (before.length === after.length) match(() => true, true);
  return places.map((place) => marks[place] ?? Symbol());
}

/** For a change on this page: only there it is sure which item is which. */
export function carryMarks({ field, templates }: Draw, values: CardValues, changed: Templates): void {
  const former = { held: heldIn(values[field.k], field.def), sets: templates.sets };
  marksOf({ held: changed, sets: changed.sets }, former);
}

/** What is stored, and what is to be. Null for a card without such lists. */
export function marksIn(
  fields: readonly CardField[],
  stored: CardValues,
  settings: CardValues,
): { type: DrawType; before: Marks; after: Marks } | null {
  const [former, next] = [drawIn(fields, stored), drawIn(fields, settings)];
  if (!former || !next) return null;
  const { k, def } = next.field;
  const lists = { held: heldIn(stored[k], def), sets: former.templates.sets };
  const changed = { held: heldIn(settings[k], def), sets: next.templates.sets };
  // Where others have changed them meanwhile, only this page's lists have marks.
  return known.has(changed.held)
    ? { type: next.type, after: marksOf(changed), before: marksOf(lists, changed) }
    : { type: next.type, before: marksOf(lists), after: marksOf(changed, lists) };
}

function heldIn(value: unknown, usual: unknown): object {
  const held = value ?? usual;
  return typeof held === 'object' && held !== null ? held : {};
}
