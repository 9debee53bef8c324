const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const STEP = 0.5;
const BIG_STEP = 5;

/** Whoever has the focus here needs the arrows itself. */
const OWN_ARROWS = [
  'input, select, textarea, audio, video, iframe, [popover], [contenteditable]:not([contenteditable=false])',
  ...['listbox', 'menu', 'radiogroup', 'slider', 'spinbutton', 'tablist', 'tree', 'grid'].map(
    (role) => `[role=${role}]`,
  ),
].join();

/** How far a press moves what is selected in `host`, in percent. Null when it is meant for something else. */
export function arrowMove(event: KeyboardEvent, host: HTMLElement): { x: number; y: number } | null {
  const way = ARROWS[event.key];
  if (!way || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return null;
  const isSeen = host.getClientRects().length > 0;
  if (!isSeen || document.querySelector('dialog[open]') || document.activeElement?.closest(OWN_ARROWS)) return null;
  const step = event.shiftKey ? BIG_STEP : STEP;
  return { x: way[0] * step, y: way[1] * step };
}
