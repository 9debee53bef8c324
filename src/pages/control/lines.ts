const MAX_LINES = 300;

/** Where each log was last scrolled to its end. It is still there when a message beside it has made the log smaller. */
const ends = new WeakMap<HTMLElement, number>();

/** Adds lines to a log. Its end stays in view, unless the reader has scrolled away from it. */
export function addLines(list: HTMLElement, lines: HTMLElement[]): void {
  const fromEnd = list.scrollHeight - list.scrollTop - list.clientHeight;
  const readsNewest = fromEnd < 40 || list.scrollTop === ends.get(list);
  list.append(...lines);
  while (list.children.length > MAX_LINES) list.firstElementChild?.remove();
  if (!readsNewest) return;
  list.scrollTop = list.scrollHeight;
  ends.set(list, list.scrollTop);
}
