import type { KeyPress } from './desktop/desktop.ts';

/**
 * The window's own keys, there being no menu: Ctrl with R, plus, minus or 0. The semicolon is the plus key of a
 * Japanese keyboard. A window host may run this function's source inside the page: it uses nothing but its argument.
 */
export function appKey(input: KeyPress): 'reload' | 'zoomIn' | 'zoomOut' | 'zoomReset' | null {
  if (!input.ctrl || input.alt || input.meta) return null;
  const key = input.key.toLowerCase();
  if (key === '+' || key === '=' || key === ';') return 'zoomIn';
  if (input.shift) return null;
  if (key === 'r') return 'reload';
  if (key === '-') return 'zoomOut';
  return key === '0' ? 'zoomReset' : null;
}
