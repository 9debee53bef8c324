import { useLayoutEffect, useRef } from 'preact/hooks';
import { goOnAt } from './lost-focus.ts';

/**
 * For a list that loses the focus with a row that is deleted: the keyboard goes on at what takes its place. That is the row
 * itself, so that a key pressed twice does nothing there.
 */
export function useRowFocus<List extends HTMLElement>() {
  const list = useRef<List>(null);
  // As the list was drawn last.
  const left = [...(list.current?.children ?? [])].findIndex((row) => row.contains(document.activeElement));
  useLayoutEffect(() => {
    if (left === -1 || document.activeElement !== document.body) return;
    const rows = [...(list.current?.children ?? [])];
    const next = rows[left] ?? rows.at(-1);
    if (next instanceof HTMLElement) goOnAt(next);
  });
  return list;
}
