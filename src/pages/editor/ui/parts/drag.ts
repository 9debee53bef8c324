/** Drags one row of a list to another place. Rows are moved by style alone, so that frames and fields in them live on. */

const DOWN = { start: 'top', size: 'height', pointer: 'clientY' } as const;
const ACROSS = { start: 'left', size: 'width', pointer: 'clientX' } as const;
const EDGE = 56;
const MAX_SPEED = 18;

/** Resolves with the place where the row was let go, counted without the row itself; with its own place for none. */
export function dragRow(start: PointerEvent, list: HTMLElement, from: number, across = false): Promise<number> {
  const way = across ? ACROSS : DOWN;
  const rows = Array.from(list.children) as HTMLElement[];
  const row = rows[from];
  const handle = start.currentTarget as HTMLElement;
  if (!row) return Promise.resolve(from);

  const listStart = () => list.getBoundingClientRect()[way.start];
  const listSize = list.getBoundingClientRect()[way.size];
  const middles = rows.map((one) => {
    const rect = one.getBoundingClientRect();
    return rect[way.start] - listStart() + rect[way.size] / 2;
  });
  const rowSize = row.getBoundingClientRect()[way.size];
  const rowStart = row.getBoundingClientRect()[way.start] - listStart();
  const rowEnd = rowStart + rowSize;
  const { rowGap, columnGap } = getComputedStyle(list);
  // What the others move by.
  const space = rowSize + (Number.parseFloat(across ? columnGap : rowGap) || 0);
  const grabbedAt = start[way.pointer] - listStart();
  const scroller = scrollerOf(list);

  return new Promise((resolve) => {
    let pointer = start[way.pointer];
    let to = from;
    let frame = 0;

    const draw = () => {
      // Never out of the list, or the page would grow with it.
      const moved = Math.max(-rowStart, Math.min(listSize - rowEnd, pointer - listStart() - grabbedAt));
      to = middles.filter((other, index) =>
        index < from ? other < rowStart + moved : index > from && other < rowEnd + moved,
      ).length;
      rows.forEach((one, index) => {
        const shift = index > from && index <= to ? -space : index < from && index >= to ? space : 0;
        const distance = index === from ? moved : shift;
        one.style.translate = distance ? `${across ? '' : '0 '}${distance}px` : '';
      });
    };
    const scroll = () => {
      const { top, bottom } =
        scroller === document.documentElement ? { top: 0, bottom: innerHeight } : scroller.getBoundingClientRect();
      const shown = list.getBoundingClientRect();
      const down = shown.bottom > bottom ? Math.max(0, pointer - (bottom - EDGE)) : 0;
      const up = shown.top < top ? Math.max(0, top + EDGE - pointer) : 0;
      const speed = down - up;
      if (speed) {
        scroller.scrollBy(0, Math.max(-MAX_SPEED, Math.min(MAX_SPEED, speed / 2)));
        draw();
      }
      frame = requestAnimationFrame(scroll);
    };
    const end = (place: number) => {
      cancelAnimationFrame(frame);
      controller.abort();
      list.classList.remove('drag-list-moving');
      row.classList.remove('drag-row-held');
      for (const one of rows) one.style.translate = '';
      resolve(place);
    };

    const controller = new AbortController();
    const { signal } = controller;
    handle.setPointerCapture(start.pointerId);
    handle.addEventListener(
      'pointermove',
      (event) => {
        pointer = event[way.pointer];
        draw();
      },
      { signal },
    );
    handle.addEventListener('pointerup', () => end(to), { signal });
    handle.addEventListener('pointercancel', () => end(from), { signal });
    window.addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        end(from);
      },
      { signal, capture: true },
    );
    list.classList.add('drag-list-moving');
    row.classList.add('drag-row-held');
    if (!across) frame = requestAnimationFrame(scroll);
  });
}

function scrollerOf(element: HTMLElement): HTMLElement {
  for (let one = element.parentElement; one; one = one.parentElement) {
    if (one.scrollHeight > one.clientHeight && /auto|scroll/.test(getComputedStyle(one).overflowY)) return one;
  }
  return document.documentElement;
}
