/** Also when it is scrolled out of sight. In place of `checkVisibility`, which older phones don't have. */
export function isDrawn(element: Element | null): boolean {
  return element !== null && element.getClientRects().length > 0;
}
