import { useRef, useState } from 'preact/hooks';
import { Badge, IconButton } from '../../../ui/index.ts';
import type { Slide } from './pickup.ts';
import { SlidePicture } from './slide-picture.tsx';

interface CarouselProps {
  slides: readonly Slide[];
  onOpen(slide: Slide): unknown;
}

const MOVE_MS = 400;
/** A press that moves less is no drag, and a drag that moves less goes back. */
const DRAG_START = 6;
const DRAG_SEND = 40;

/**
 * One slide after the other, in a ring: each stands beside the one on show, on the side that is nearer. What turns to the
 * next one is the end of the bar's animation, so that nothing runs meanwhile.
 */
export function Carousel({ slides, onOpen }: CarouselProps) {
  const track = useRef<HTMLSpanElement>(null);
  const [wished, setPlace] = useState(0);
  /** Counts up to restart the bar that shows when the next slide comes. */
  const [runs, setRuns] = useState(0);
  const [isDragged, setDragged] = useState(false);
  const wasDragged = useRef(false);

  // Each slide has a neighbour on either side, for which two alone are too few.
  const ring = slides.length === 2 ? [...slides, ...slides] : slides;
  const place = wished < ring.length ? wished : 0;
  const half = Math.floor(ring.length / 2);
  const stepsTo = (other: number) => ((other - place + half + ring.length) % ring.length) - half;
  const shown = ring[place];
  if (!shown) return null;

  /** `from`: where the last slide stands, in pixels beside its place. */
  function move(steps: number, from = 0) {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const start = `calc(${steps * 100}% * var(--onward) + ${from}px)`;
    track.current?.animate({ translate: [start, '0px'] }, { duration: isCalm ? 0 : MOVE_MS, easing: 'ease-out' });
    setPlace((place + steps + ring.length) % ring.length);
    setRuns(runs + 1);
  }

  function drag(start: PointerEvent) {
    wasDragged.current = false;
    const { currentTarget: view, clientX: startX, button } = start;
    if (!(view instanceof HTMLElement) || button !== 0) return;
    const onward = isRightToLeft(view) ? -1 : 1;
    const listening = new AbortController();
    const { signal } = listening;
    const end = (way: number) => {
      listening.abort();
      if (!wasDragged.current) return;
      track.current?.style.removeProperty('translate');
      setDragged(false);
      move(Math.abs(way) > DRAG_SEND ? -Math.sign(way) * onward : 0, way);
    };
    const follow = ({ clientX }: PointerEvent) => {
      const way = clientX - startX;
      if (!wasDragged.current && Math.abs(way) < DRAG_START) return;
      wasDragged.current = true;
      setDragged(true);
      track.current?.style.setProperty('translate', `${way}px`);
    };
    // The pointer may be let go anywhere.
    addEventListener('pointermove', follow, { signal });
    addEventListener('pointerup', ({ clientX }) => end(clientX - startX), { signal });
    addEventListener('pointercancel', () => end(0), { signal });
  }

  const isRing = slides.length > 1;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it.
    <div
      class={`carousel ${isDragged ? 'carousel-dragged' : ''}`}
      onPointerLeave={() => setRuns(runs + 1)}
      onKeyDown={(event) => {
        const { key, currentTarget } = event;
        if (!isRing || (key !== 'ArrowLeft' && key !== 'ArrowRight')) return;
        event.preventDefault();
        move((key === 'ArrowRight') === isRightToLeft(currentTarget) ? -1 : 1);
      }}
    >
      <button
        type="button"
        class="carousel-view"
        aria-label={shown.title}
        data-presses="one"
        onPointerDown={isRing ? drag : undefined}
        // The click that ends a drag is none. One from the keyboard always is.
        onClick={({ detail }) => (detail === 0 || !wasDragged.current) && onOpen(shown)}
      >
        <span ref={track} class="carousel-track">
          {ring.map((slide, index) => (
            <span key={index < slides.length ? slide.title : index} class="slide" style={{ '--steps': stepsTo(index) }}>
              <SlideView {...slide} />
            </span>
          ))}
        </span>
      </button>
      {isRing && (
        <>
          <span key={runs} class="carousel-bar" onAnimationEnd={() => move(1)} />
          <div class="carousel-back">
            <IconButton icon="previous" label="前へ" onPress={() => move(-1)} />
          </div>
          <div class="carousel-on">
            <IconButton icon="next" label="次へ" onPress={() => move(1)} />
          </div>
          <div class="carousel-dots">
            {slides.map((slide, index) => (
              <button
                key={slide.title}
                type="button"
                aria-label={slide.title}
                aria-current={place % slides.length === index}
                onClick={() => move(stepsTo(index))}
              />
            ))}
          </div>
        </>
      )}
    </div>
  );
}

const isRightToLeft = (element: Element) => getComputedStyle(element).direction === 'rtl';

function SlideView({ title, picture, isPlain, tag, catchText, chips }: Slide) {
  return (
    <>
      <SlidePicture picture={picture} />
      <span class="slide-words">
        {!isPlain && (
          <>
            {tag && <Badge>{tag}</Badge>}
            <strong data-no-i18n>{title}</strong>
            {catchText && <span>{catchText}</span>}
            <span class="slide-chips">
              {chips.map((chip) => (
                <span key={chip}>{chip}</span>
              ))}
            </span>
          </>
        )}
        <span class="slide-way">見てみる →</span>
      </span>
    </>
  );
}
