/**
 * The two presses of a double press on a card, or on a button that makes a set. The first may open the set at once, and
 * then something else stands under the pointer when the second one comes: that must not be pressed. On a name the second
 * one renames the set.
 */

export const RENAME_MS = 250;
/** Windows takes two presses for one double press up to this. */
const DOUBLE_MS = 500;
const NEAR = 6;

const EVENTS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'dblclick'] as const;

let first: { event: MouseEvent; name: Element | null } | null = null;
let isSecond = false;

/** `name`: takes the second press itself while there is time to rename. */
export function awaitSecondPress(event: MouseEvent, name: Element | null = null): void {
  first = { event, name };
}

/** Gives the way to stop it. */
export function catchSecondPresses(): () => void {
  for (const type of EVENTS) window.addEventListener(type, catchPress, true);
  return () => {
    for (const type of EVENTS) window.removeEventListener(type, catchPress, true);
  };
}

function catchPress(event: MouseEvent) {
  if (event.type === 'pointerdown') isSecond = belongsToFirst(event);
  if (!isSecond) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

function belongsToFirst(event: MouseEvent): boolean {
  if (!first) return false;
  const { event: before, name } = first;
  first = null;
  const passedMs = event.timeStamp - before.timeStamp;
  const isNear = Math.hypot(event.clientX - before.clientX, event.clientY - before.clientY) < NEAR;
  if (passedMs > DOUBLE_MS || !isNear) return false;
  return !(passedMs < RENAME_MS && name?.contains(event.target as Node));
}
