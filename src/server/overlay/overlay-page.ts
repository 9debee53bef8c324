const PAGES = new Map<unknown, string>([
  ['ranking', 'overlay-ranking.html'],
  ['smart-bar', 'overlay-smart-bar.html'],
  ['my', 'overlay-my-screen.html'],
]);

/** The file in `views/` for what an overlay's address asks to see: the gift list, unless it names another. */
export function overlayPageFile(view: unknown): string {
  return PAGES.get(view) ?? 'overlay-gift-list.html';
}
