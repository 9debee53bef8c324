import { useLayoutEffect, useRef } from 'preact/hooks';

/** Of the open set's title. */
export const SET_TITLE_ID = 'set-title';

/** Of a set's name on its card. */
export const setNameId = ({ id }: { id: number }) => `set-name-${id}`;

/**
 * What was pressed goes with its view. The keyboard goes on at the title of the set that opened, or at the card of the
 * one that was left. `shown`: the open set, null for the list, undefined while that isn't known.
 */
export function useKeptFocus(shown: number | null | undefined): void {
  const last = useRef(shown);
  useLayoutEffect(() => {
    const left = last.current;
    last.current = shown;
    // At the start there is none to lose.
    if (left === undefined || left === shown || document.activeElement !== document.body) return;
    const next = document.getElementById(shown === null && left !== null ? setNameId({ id: left }) : SET_TITLE_ID);
    next?.focus({ preventScroll: true });
  }, [shown]);
}
