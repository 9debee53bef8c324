import { signal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';
import { measureContent } from '../../../overlays/my-screen/measure.ts';
import type { FrameEditing } from './editing.ts';
import type { FrameItem } from './layout.ts';
import { type Fractions, union, WHOLE } from './snapping.ts';

interface Measured {
  /** The size of the box that it was measured in. */
  size: string;
  part: Fractions;
}

/** Which part of its box each overlay fills, for as long as the page lives. */
const measured = signal<Readonly<Record<string, Measured>>>({});

/** The whole box, until it has been measured. */
export function visiblePart(id: string): Fractions {
  return measured.value[id]?.part ?? WHOLE;
}

/** In a box that stays as large, what was seen once counts: rows come and go. */
function note({ id, box: { w, h } }: FrameItem, part: Fractions) {
  const size = `${w}x${h}`;
  const { [id]: former } = measured.peek();
  const seen = former?.size === size ? union(former.part, part) : part;
  if (JSON.stringify(former?.part) === JSON.stringify(seen) && former?.size === size) return;
  measured.value = { ...measured.peek(), [id]: { size, part: seen } };
}

const FIRST_MS = 600;
const EACH_MS = 1200;

/** Looks at each overlay again and again, one at a time: a look takes as long as a whole picture of the screen. */
export function useMeasuring(
  stage: RefObject<HTMLElement | null>,
  editing: FrameEditing,
  isHolding: () => boolean,
): void {
  useEffect(() => {
    let next = 0;
    let timer = setTimeout(look, FIRST_MS);
    function look() {
      const isBusy = isHolding() || editing.held.peek() || document.hidden;
      const frames = isBusy ? [] : Array.from(stage.current?.querySelectorAll('iframe') ?? []);
      timer = setTimeout(look, EACH_MS / Math.max(frames.length, 1));
      const frame = frames[next++ % frames.length];
      if (!frame) return;
      const item = editing.items.peek().find(({ id }) => id === frame.closest<HTMLElement>('[data-id]')?.dataset.id);
      const part = item && measureContent(frame);
      if (part) note(item, part);
    }
    return () => clearTimeout(timer);
  }, [editing]);
}
