import { useSignal } from '@preact/signals';
import type { TargetedPointerEvent } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { holdPreviews } from '../../overlay/overlay-cards/previews/index.ts';
import type { FrameEditing } from './editing.ts';
import { type Box, type FrameItem, isOverlay, STAGE } from './layout.ts';
import { snaps } from './magnet.ts';
import {
  dragged,
  type Fractions,
  isWithin,
  type Lines,
  linesUnder,
  snapMoved,
  snapSized,
  visibleBox,
} from './snapping.ts';

export type Placed = Pick<FrameItem, 'id' | 'box'>;

/** What a finger holds. */
interface Hand {
  item: FrameItem;
  /** The finger holds the item's ring, which changes its size. */
  sizes: boolean;
  pointer: number;
  start: { x: number; y: number; scale: number };
  /** What is seen of the others. */
  others: readonly Box[];
}

/** How near a line is, as the finger feels it, however large the stage is shown. */
const REACH_PX = 9;

interface HandOptions {
  canTake(id: string): boolean;
  /** Which part of its box is seen. */
  partOf(item: Placed): Fractions;
}

/** A finger on the stage: it takes one item, moves or sizes it, and lets it go. Others are ignored meanwhile. */
export function useHand(editing: FrameEditing, { canTake, partOf }: HandOptions) {
  const hand = useRef<Hand | null>(null);
  /** Where it has clicked into line, as a path. */
  const lines = useSignal('');
  const seenOf = (item: Placed) => visibleBox(item.box, partOf(item));

  // The stage can go while something is held.
  useEffect(() => () => void (hand.current && letGo(editing)), [editing]);

  return {
    lines,
    isHolding: () => hand.current !== null,
    onPointerDown({ target, currentTarget, pointerId, clientX: x, clientY: y }: TargetedPointerEvent<HTMLElement>) {
      const shown = editing.shown.peek();
      const itemOf = (element: Element) => {
        const id = element.closest<HTMLElement>('[data-id]')?.dataset.id;
        return shown.find((one) => one.id === id && canTake(one.id));
      };
      const stage = currentTarget.getBoundingClientRect();
      const scale = stage.width / STAGE.w;
      const isSeenThere = (one: Placed) => isWithin(seenOf(one), (x - stage.x) / scale, (y - stage.y) / scale);
      const touched = target as Element;
      const sizes = touched.matches('.stage-handle');
      // The overlay in front can be empty at this place: the finger means the one that is seen there.
      const there = sizes ? [] : document.elementsFromPoint(x, y).flatMap((element) => itemOf(element) ?? []);
      const item = there.find(isSeenThere) ?? itemOf(touched);
      if (!item || hand.current) return;
      currentTarget.setPointerCapture(pointerId);
      hand.current = {
        item,
        sizes,
        pointer: pointerId,
        start: { x, y, scale },
        others: shown.filter((one) => one !== item).map(seenOf),
      };
      holdPreviews(true);
      editing.select(item.id);
    },
    onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
      if (hand.current?.pointer !== pointerId) return;
      const { item, sizes, others, start } = hand.current;
      const { x, y, scale } = start;
      const box = dragged(item, { x: (clientX - x) / scale, y: (clientY - y) / scale }, { sizes });
      if (!snaps.peek()) return editing.preview(item.id, box);
      const part = partOf({ id: item.id, box });
      const reach = REACH_PX / scale;
      const snapped = sizes
        ? snapSized(box, part, others, reach, { alsoHigher: isOverlay(item) })
        : snapMoved(box, part, others, reach);
      editing.preview(item.id, snapped);
      const held = editing.held.peek();
      if (held) lines.value = pathOf(linesUnder(seenOf(held), others));
    },
    onLostPointerCapture({ pointerId }: PointerEvent) {
      if (hand.current?.pointer !== pointerId) return;
      hand.current = null;
      lines.value = '';
      letGo(editing);
    },
  };
}

function letGo(editing: FrameEditing) {
  holdPreviews(false);
  editing.savePreview();
  editing.endStep();
}

/** A line at the very edge is drawn a pixel inside, or it would be cut off. */
function pathOf({ x, y }: Lines): string {
  const within = (line: number, end: number) => Math.min(Math.max(line, 1), end - 1);
  return [
    ...x.map((line) => `M${within(line, STAGE.w)} 0V${STAGE.h}`),
    ...y.map((line) => `M0 ${within(line, STAGE.h)}H${STAGE.w}`),
  ].join('');
}
