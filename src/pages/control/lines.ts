const MAX_LINES = 300;

/** Adds lines to a log. Its end stays in view, unless the reader has scrolled away from it. */
export function addLines(list: HTMLElement, lines: HTMLElement[]): void {
  const readsNewest = list.scrollHeight - list.scrollTop - list.clientHeight < 40;
  list.append(...lines);
  while (list.children.length > MAX_LINES) list.firstElementChild?.remove();
  if (readsNewest) list.scrollTop = list.scrollHeight;
}
