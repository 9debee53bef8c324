import { useSignal } from '@preact/signals';
import type { TargetedPointerEvent } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { holdPreviews } from '../overlay-cards/previews/index.ts';
import type { FrameEditing } from './editing.ts';
import { type CentrePicture, ItemPicture } from './item-picture.tsx';
import { type Box, type FrameItem, fixedPlace, isButton, isOverlay, layerOf, placeOf, STAGE } from './layout.ts';
import { useMeasuring, visiblePart } from './measuring.ts';
import { itemName } from './shelf/index.ts';
import { dragged, type Lines, linesUnder, pictureFit, snapMoved, snapSized, visibleBox } from './snapping.ts';
import { snaps } from './tools.tsx';
import { useResting } from './use-resting.ts';

interface StageProps {
  editing: FrameEditing;
  centre: CentrePicture;
}

/** What a finger holds. */
interface Hand {
  item: FrameItem;
  /** By its ring, which changes its size. */
  sizes: boolean;
  pointer: number;
  start: { x: number; y: number; scale: number };
  /** What is seen of the others. */
  others: readonly Box[];
}

type Placed = Pick<FrameItem, 'id' | 'box'>;

/** How near a line is, as the finger feels it, however large the stage is shown. */
const REACH_PX = 9;
/** The selected one lies in front of the others. */
const FRONT = { zIndex: 1000 };

/** Above it stands its name, as long as there is room. */
const markPlace = (seen: Box) => ({ ...placeOf(seen), '--x': `${seen.x}px`, '--y': `${seen.y}px` });

/** Those at the edges are seen, too. */
function drawn({ x, y }: Lines): string {
  const within = (line: number, end: number) => Math.min(Math.max(line, 1), end - 1);
  return [
    ...x.map((line) => `M${within(line, STAGE.w)} 0V${STAGE.h}`),
    ...y.map((line) => `M0 ${within(line, STAGE.h)}H${STAGE.w}`),
  ].join('');
}

/**
 * The phone's picture in small, scaled as a whole. While a finger moves, the style of what it holds is written, and nothing is
 * drawn anew.
 */
export function Stage({ editing, centre }: StageProps) {
  const { shape } = editing;
  const items = editing.items.value;
  const selected = editing.selected.value;
  const stage = useRef<HTMLDivElement>(null);
  const hand = useRef<Hand | null>(null);
  /** Where it has clicked into line. */
  const lines = useSignal('');
  /** Of the picture at the centre, as far as it has loaded. */
  const ratio = useSignal<{ of: string; is: number } | null>(null);
  const isResting = useResting();
  useMeasuring(stage, editing, () => hand.current !== null || editing.held.peek() !== null);

  function partOf({ id, box }: Placed) {
    const isFitted = id === 'game' && centre.isWhole && ratio.value?.of === centre.address;
    return isFitted ? pictureFit(box, ratio.value?.is ?? 1) : visiblePart(id);
  }
  const seenOf = (item: Placed) => visibleBox(item.box, partOf(item));

  const isFixed = fixedPlace(editing.values.value, shape) !== null;
  /** A finger that sweeps over it scrolls the page, and a press selects it. */
  const isLoose = (id: string) => id === 'game' && (isFixed || (!shape.isGame && selected !== 'game'));

  function take({ target, currentTarget, pointerId, clientX: x, clientY: y }: TargetedPointerEvent<HTMLElement>) {
    const touched = target as Element;
    const id = touched.closest<HTMLElement>('[data-id]')?.dataset.id ?? '';
    const item = items.find((one) => one.id === id);
    if (!item || hand.current || isLoose(id)) return;
    const start = { x, y, scale: currentTarget.getBoundingClientRect().width / STAGE.w };
    const others = editing.shown.peek().filter((one) => one !== item);
    const sizes = touched.matches('.stage-handle');
    hand.current = { item, sizes, pointer: pointerId, start, others: others.map(seenOf) };
    currentTarget.setPointerCapture(pointerId);
    holdPreviews(true);
    editing.select(id);
  }

  function move({ pointerId, clientX, clientY }: PointerEvent) {
    const { current: now } = hand;
    if (now?.pointer !== pointerId) return;
    const { item, sizes, others } = now;
    const { x, y, scale } = now.start;
    const box = dragged(item, { x: (clientX - x) / scale, y: (clientY - y) / scale }, { sizes });
    if (!snaps.peek()) return editing.preview(item.id, box);
    const part = partOf({ id: item.id, box });
    const reach = REACH_PX / scale;
    const snapped = sizes
      ? snapSized(box, part, others, reach, { alsoHigher: isOverlay(item) })
      : snapMoved(box, part, others, reach);
    editing.preview(item.id, snapped);
    const { value: held } = editing.held;
    if (held) lines.value = drawn(linesUnder(seenOf(held), others));
  }

  function letGo({ pointerId }: PointerEvent) {
    if (hand.current?.pointer !== pointerId) return;
    hand.current = null;
    lines.value = '';
    holdPreviews(false);
    editing.savePreview();
  }

  const moved = useRef('');
  useLayoutEffect(() =>
    editing.held.subscribe((held) => {
      // What is let go goes back first: Preact knows only what it wrote itself.
      const item = held ?? editing.items.peek().find(({ id }) => id === moved.current);
      moved.current = held?.id ?? '';
      if (!item) return;
      for (const element of stage.current?.querySelectorAll<HTMLElement>('[data-id]') ?? []) {
        if (element.dataset.id !== item.id) continue;
        const place = element.matches('.stage-mark') ? markPlace(seenOf(item)) : placeOf(item.box);
        for (const [name, value] of Object.entries(place)) element.style.setProperty(name, value);
      }
    }),
  );

  // A press on what can't be taken selects it, until the page is scrolled on.
  const isPressed = useRef(false);
  useEffect(() => {
    if (shape.isGame) return;
    const scrollOn = () => {
      if (isPressed.current && editing.selected.peek() === 'game' && !hand.current) editing.select('');
      isPressed.current = false;
    };
    addEventListener('scroll', scrollOn, { passive: true });
    return () => removeEventListener('scroll', scrollOn);
  }, [editing, shape]);
  function press({ target }: Event) {
    if (!(target as Element).closest('.stage-loose')) return;
    isPressed.current = true;
    editing.select('game');
  }

  // Always in this order: an overlay that is moved in the page loads again.
  const sorted = [...editing.shown.value].sort((one, other) => (one.id < other.id ? -1 : 1));
  const marked = sorted.find(({ id }) => id === selected);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the list beside it selects by key.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same.
    <div
      ref={stage}
      class="stage"
      onPointerDown={take}
      onPointerMove={move}
      onLostPointerCapture={letGo}
      onClick={press}
      onContextMenu={(event) => event.preventDefault()}
    >
      <div class="stage-all">
        <div class="stage-screen">
          {centre.isWhole && centre.address && <img class="stage-ground" src={centre.address} alt="" />}
          {sorted.map((item) => (
            <div
              key={item.id}
              data-id={item.id}
              class={`stage-item ${isButton(item) ? 'stage-round' : ''} ${isLoose(item.id) ? 'stage-loose' : ''}`}
              style={{
                ...placeOf(item.box),
                ...layerOf(items, item),
                ...(item === marked && item.id !== 'game' && FRONT),
              }}
            >
              <ItemPicture
                item={item}
                shape={shape}
                centre={centre}
                isResting={isResting}
                onLoad={(is) => {
                  ratio.value = { of: centre.address, is };
                }}
              />
            </div>
          ))}
        </div>
        <svg class="stage-lines" viewBox={`0 0 ${STAGE.w} ${STAGE.h}`} aria-hidden="true">
          <path d={lines} />
          <path d={lines} />
        </svg>
        {marked && (
          <div key={marked.id} data-id={marked.id} class="stage-mark" style={markPlace(seenOf(marked))}>
            <span class="stage-name">{itemName(marked, shape)}</span>
            {!isLoose(marked.id) && <span class="stage-handle" />}
          </div>
        )}
      </div>
    </div>
  );
}
