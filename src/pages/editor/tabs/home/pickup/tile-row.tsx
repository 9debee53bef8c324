import type { ComponentChildren } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { Badge, IconButton, JapaneseName } from '../../../ui/index.ts';

export interface Tile {
  key: string;
  name: string;
  isNew?: boolean;
  /** What stands above its name: a picture or a preview. */
  view: ComponentChildren;
  onPress(): unknown;
}

/** So many pixels from either end, a row counts as scrolled to it. */
const NEAR_END = 4;
const PRESS_STEP = 0.9;

/** The browser leaves one alone of which it shows the edge. Under a finger or the mouse none may move. */
function comeIntoSight({ currentTarget: tile }: { currentTarget: HTMLElement }) {
  if (tile.matches(':focus-visible')) tile.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

/** Scrolls sideways, where there is more than fits. */
export function TileRow({ label, tiles }: { label: string; tiles: readonly Tile[] }) {
  const row = useRef<HTMLDivElement>(null);
  const [ways, setWays] = useState({ back: false, on: false });
  const look = () => {
    const { scrollLeft = 0, clientWidth = 0, scrollWidth = 0 } = row.current ?? {};
    const passed = Math.abs(scrollLeft);
    const [back, on] = [passed >= NEAR_END, passed + clientWidth < scrollWidth - NEAR_END];
    setWays((former) => (former.back === back && former.on === on ? former : { back, on }));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: more tiles need more room.
  useEffect(() => {
    // Also when the tab that it stands on is shown again.
    const observer = new ResizeObserver(look);
    if (row.current) observer.observe(row.current);
    return () => observer.disconnect();
  }, [tiles.length]);

  const scroll = (way: 1 | -1) => {
    const { current: box } = row;
    if (!box) return;
    const onward = getComputedStyle(box).direction === 'rtl' ? -1 : 1;
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    box.scrollBy({ left: way * onward * PRESS_STEP * box.clientWidth, behavior: isCalm ? 'auto' : 'smooth' });
  };
  return (
    <div class="tile-row">
      <section ref={row} class="tile-row-view" aria-label={label} onScroll={look}>
        {tiles.map(({ key, name, isNew, view, onPress }) => (
          <button key={key} type="button" class="tile" data-presses="one" onFocus={comeIntoSight} onClick={onPress}>
            <span class="tile-view">
              {view}
              {isNew && <Badge>NEW</Badge>}
            </span>
            <JapaneseName text={name} />
          </button>
        ))}
      </section>
      {ways.back && (
        <div class="carousel-back">
          <IconButton icon="previous" label="前へ" onPress={() => scroll(-1)} />
        </div>
      )}
      {ways.on && (
        <div class="carousel-on">
          <IconButton icon="next" label="次へ" onPress={() => scroll(1)} />
        </div>
      )}
    </div>
  );
}

/** Keeps the place of a row whose tiles are still being read. */
export function ComingTiles() {
  return (
    <div class="tile-row-view" aria-hidden="true">
      {[1, 2, 3, 4].map((place) => (
        <span key={place} class="tile">
          <span class="tile-view" />
          {'\u00a0'}
        </span>
      ))}
    </div>
  );
}
