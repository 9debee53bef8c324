import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import type { FrameEditing } from './editing.ts';
import { itemName } from './item-name.ts';
import { type CentrePicture, ItemPicture } from './item-picture.tsx';
import { type Box, fixedPlace, isButton, layerOf, placeOf, STAGE } from './layout.ts';
import { useMeasuring, visiblePart } from './measuring.ts';
import { overlaysRest } from './resting.ts';
import { pictureFit, visibleBox } from './snapping.ts';
import { type Placed, useHand } from './use-hand.ts';

interface StageProps {
  editing: FrameEditing;
  centre: CentrePicture;
}

/** The selected one lies in front of the others. */
const FRONT = { zIndex: 1000 };

/** The name stands above its item as long as there is room. Only the name is told where, for styles pass on to all within. */
const namePlace = ({ x, y }: Box) => ({ '--x': `${x}px`, '--y': `${y}px` });

function writeStyle(element: Element | null, style: Readonly<Record<string, string>>) {
  for (const [name, value] of Object.entries(style)) (element as HTMLElement | null)?.style.setProperty(name, value);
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
  /** Of the picture at the centre, as far as it has loaded. */
  const ratio = useSignal<{ of: string; is: number } | null>(null);
  const isResting = overlaysRest().value;

  function partOf({ id, box }: Placed) {
    const isFitted = id === 'game' && centre.isWhole && ratio.value?.of === centre.address;
    return isFitted ? pictureFit(box, ratio.value?.is ?? 1) : visiblePart(id);
  }
  const seenOf = (item: Placed) => visibleBox(item.box, partOf(item));

  const isFixed = fixedPlace(editing.values.value, shape) !== null;
  /** A finger that sweeps over it scrolls the page, and a press selects it. */
  const isLoose = (id: string) => id === 'game' && (isFixed || (!shape.isGame && selected !== 'game'));

  const hand = useHand(editing, { canTake: (id) => !isLoose(id), partOf });
  useMeasuring(stage, editing, hand.isHolding);

  const moved = useRef('');
  useLayoutEffect(() =>
    editing.held.subscribe((held) => {
      // Preact compares with what it wrote last, so an item that is let go first gets that place back.
      const item = held ?? editing.items.peek().find(({ id }) => id === moved.current);
      moved.current = held?.id ?? '';
      if (!item) return;
      for (const element of stage.current?.querySelectorAll<HTMLElement>('[data-id]') ?? []) {
        if (element.dataset.id !== item.id) continue;
        const isMark = element.matches('.stage-mark');
        const place = isMark ? seenOf(item) : item.box;
        writeStyle(element, placeOf(place));
        if (isMark) writeStyle(element.firstElementChild, namePlace(place));
      }
    }),
  );

  // A press on what can't be taken selects it, until the page is scrolled on.
  const isPressed = useRef(false);
  useEffect(() => {
    if (shape.isGame) return;
    const scrollOn = () => {
      if (isPressed.current && editing.selected.peek() === 'game' && !editing.held.peek()) editing.select('');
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
  const marked = sorted.find(({ id, hide }) => id === selected && !hide);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the list beside it selects by key.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same.
    <div
      ref={stage}
      class="stage"
      onPointerDown={hand.onPointerDown}
      // Or the browser takes a press that follows at once for a part of the same movement, and loses it.
      onTouchStart={(event) => hand.isHolding() && event.preventDefault()}
      onPointerMove={hand.onPointerMove}
      onLostPointerCapture={hand.onLostPointerCapture}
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
          <path d={hand.lines} />
          <path d={hand.lines} />
        </svg>
        {marked && (
          <div key={marked.id} data-id={marked.id} class="stage-mark" style={placeOf(seenOf(marked))}>
            <span class="stage-name" style={namePlace(seenOf(marked))}>
              {itemName(marked, shape)}
            </span>
            {!isLoose(marked.id) && <span class="stage-handle" />}
          </div>
        )}
      </div>
    </div>
  );
}
