/** Drags one row of a list to another place. Rows are moved by style alone, so that frames and fields in them live on. */

const EDGE = 56;
const MAX_SPEED = 18;

/** Resolves with the place where the row was let go, counted without the row itself; with its own place for none. */
export function dragRow(start: PointerEvent, list: HTMLElement, from: number): Promise<number> {
  const rows = Array.from(list.children) as HTMLElement[];
  const row = rows[from];
  const handle = start.currentTarget as HTMLElement;
  if (!row) return Promise.resolve(from);

  const listTop = () => list.getBoundingClientRect().top;
  const middles = rows.map((one) => {
    const { top, height } = one.getBoundingClientRect();
    return top - listTop() + height / 2;
  });
  const rowTop = row.getBoundingClientRect().top - listTop();
  const rowBottom = rowTop + row.offsetHeight;
  // What the others move by.
  const space = row.offsetHeight + (Number.parseFloat(getComputedStyle(list).rowGap) || 0);
  const grabbedAt = start.clientY - listTop();
  const scroller = scrollerOf(list);

  return new Promise((resolve) => {
    let pointer = start.clientY;
    let to = from;
    let frame = 0;

    const draw = () => {
      // Never out of the list, or the page would grow with it.
      const way = Math.max(-rowTop, Math.min(list.offsetHeight - rowBottom, pointer - listTop() - grabbedAt));
      to = middles.filter((other, index) =>
        index < from ? other < rowTop + way : index > from && other < rowBottom + way,
      ).length;
      rows.forEach((one, index) => {
        const shift = index > from && index <= to ? -space : index < from && index >= to ? space : 0;
        one.style.translate = index === from ? `0 ${way}px` : shift ? `0 ${shift}px` : '';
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
        pointer = event.clientY;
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
    frame = requestAnimationFrame(scroll);
  });
}

function scrollerOf(element: HTMLElement): HTMLElement {
  for (let one = element.parentElement; one; one = one.parentElement) {
    if (one.scrollHeight > one.clientHeight && /auto|scroll/.test(getComputedStyle(one).overflowY)) return one;
  }
  return document.documentElement;
}
