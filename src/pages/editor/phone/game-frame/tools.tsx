/*
 * Draws the controls that concern a layout as a whole: undo, redo, the magnet and the way the game
 * stands. The components keep no state of their own: they read signals while drawing, and a press
 * calls a method of the editing they are given. The magnet is the exception, as its signal is
 * shared and lies outside the editing.
 */
import { Button } from '../../ui/index.ts';
import type { FrameEditing } from './editing.ts';
import { type Orientation, orientationOf } from './layout.ts';
import { snaps, toggleMagnet } from './magnet.ts';

export function Tools({ editing }: { editing: FrameEditing }) {
  return (
    <div class="composer-tools">
      <Button icon="undo" disabled={!editing.canUndo.value} onPress={editing.undo}>
        戻す
      </Button>
      <Button icon="redo" disabled={!editing.canRedo.value} onPress={editing.redo}>
        進む
      </Button>
      <Button icon="magnet" pressed={snaps.value} onPress={toggleMagnet}>
        ぴったり合わせる
      </Button>
    </div>
  );
}

/** In the order in which they are offered. */
const WAYS: Readonly<Record<Orientation, { label: string; width: number; height: number }>> = {
  v: { label: '縦', width: 10, height: 18 },
  v43: { label: '縦4:3', width: 12, height: 16 },
  h: { label: '横', width: 18, height: 10 },
};

/** How the game stands, where it can stand in several ways. */
export function Turning({ editing: { shape, values, turn } }: { editing: FrameEditing }) {
  if (shape.orientations.length < 2) return null;
  const current = orientationOf(values.value, shape);
  // Filtering the keys of WAYS keeps its order, whatever order the shape lists: h and v are
  // offered as v, h.
  const ways = (Object.keys(WAYS) as Orientation[]).filter((way) => shape.orientations.includes(way));
  // A press on the current way does nothing, so turn is called just for a real change.
  return (
    <div class="composer-way">
      向き
      <fieldset class="segments segments-low" aria-label="向き">
        {ways.map((way) => (
          <button
            key={way}
            type="button"
            class="segment"
            aria-pressed={way === current}
            onClick={() => way !== current && turn(way)}
          >
            <Outline {...WAYS[way]} />
            {WAYS[way].label}
          </button>
        ))}
      </fieldset>
    </div>
  );
}

/**
 * Centred in the 24 by 24 view box: 10 by 18 starts at x 7, y 3.
 */
function Outline({ width, height }: { width: number; height: number }) {
  return (
    <svg class="icon icon-line" viewBox="0 0 24 24" aria-hidden="true">
      <rect x={12 - width / 2} y={12 - height / 2} width={width} height={height} rx="2" />
    </svg>
  );
}
