import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { render } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import type { GameValues } from '../../../../rules/editor/browser-games.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import { Button, Chip, Guarded, IconButton, Segments } from '../../ui/index.ts';
import { AddSheet } from './add-sheet.tsx';
import { createFrameEditing, type FrameEditing } from './editing.ts';
import { itemName } from './item-name.ts';
import type { CentrePicture } from './item-picture.tsx';
import { type FrameShape, type GameButton, isOverlay, type LayoutType, storedItems, typeNameOf } from './layout.ts';
import { shelfEntry } from './shelf/index.ts';
import { Stage } from './stage.tsx';
import { Tools } from './tools.tsx';

/** The site's own picture screen: it streams something else than a game, and keeps the layout around it. */
export interface PictureScreen {
  /** The record, which is changed in place. */
  v(): Record<string, unknown>;
  save(): void;
  /** Another one for another layout. */
  key(): string;
  center: string;
  centerName: string;
  /** The address of what it streams. */
  img?(): string | null | undefined;
  /** "frame": the picture is shown whole, not cut to fill its box. */
  show?(): unknown;
  btns?(): readonly GameButton[];
  types: Readonly<Record<string, LayoutType>>;
  defType: string;
  /** The overlays of a first layout. */
  starter?: readonly string[];
}

interface PictureEditing {
  editing: FrameEditing;
  centre: ReadonlySignal<CentrePicture>;
  /** The screen may have changed everything. */
  readAgain(screen: PictureScreen): void;
}

/** The steps of each layout can be taken back as long as the page lives. */
const known = new Map<string, PictureEditing>();

function createPictureEditing(first: PictureScreen): PictureEditing {
  const screen = signal({ is: first });
  const values = computed((): GameValues => ({ ...screen.value.is.v() }));
  const { center, defType: ownType, starter = [] } = first;
  const shape: FrameShape = {
    isGame: center === 'game',
    orientations: [],
    ownType,
    starter: starter.flatMap((id) => shelfEntry(id) ?? []),
    get name() {
      return screen.value.is.centerName;
    },
    get buttons() {
      return screen.value.is.btns?.() ?? [];
    },
    get types() {
      return screen.value.is.types;
    },
  };
  const readAgain = (is: PictureScreen) => {
    screen.value = { is };
  };
  function write(fields: GameValues) {
    const { is } = screen.peek();
    const record = is.v();
    for (const [field, value] of Object.entries(fields)) {
      if (value === undefined) delete record[field];
      else record[field] = value;
    }
    readAgain(is);
    is.save();
  }
  return {
    editing: createFrameEditing({ shape, values, write }),
    centre: computed(() => {
      const { is } = screen.value;
      return { address: is.img?.() ?? '', isWhole: is.show?.() === 'frame' };
    }),
    readAgain,
  };
}

/** Draws it into an element of the screen, for as long as that is in it. */
export function drawPictureFrame(element: HTMLElement, screen: PictureScreen): void {
  const key = `${screen.center}:${screen.key()}`;
  const frame = known.get(key) ?? createPictureEditing(screen);
  known.set(key, frame);
  frame.readAgain(screen);
  const { values, items } = frame.editing;
  // What it streams stands in these places, also before anything is changed.
  if (element.isConnected) screen.v().frItems = storedItems(values.peek(), items.peek());
  const view = (
    <Guarded name="オーバーレイ">
      <PictureFrame key={key} {...frame} />
    </Guarded>
  );
  render(element.isConnected ? view : null, element);
}

/** How the streamer walks in a game that is streamed so. */
const HINTS = {
  pic: 'ゲームの外のどこでも、指を置いた所にスティックが出て歩けます。ゲームの絵をなぞると見回します。',
  lr: '左半分で歩き、右半分をなぞって見回します（ゲームの絵の上はゲームが受けます）。',
  stick: '決まった所のスティックで歩き、ほかの所をなぞって見回します。スティックも動かせます。',
};

function PictureFrame({ editing, centre }: Pick<PictureEditing, 'editing' | 'centre'>) {
  const { shape, values, selected } = editing;
  const [isAdding, setAdding] = useState(false);
  // The finger that comes to this screen scrolls it, and doesn't move the picture.
  useLayoutEffect(() => {
    if (!shape.isGame && editing.selected.peek() === 'game') editing.select('');
  }, [editing, shape]);
  const { frCtl } = values.value;
  useLayoutEffect(() => {
    // The screen has a place for it, or has none.
    const hint = document.querySelector('.fr-hint');
    if (hint) hint.textContent = HINTS[isKeyOf(HINTS, frCtl) ? frCtl : 'pic'];
  }, [frCtl]);
  return (
    <section class="composer">
      <Tools editing={editing} />
      <Stage editing={editing} centre={centre.value} />
      <Segments
        labelled
        label="型"
        value={typeNameOf(values.value, shape)}
        options={Object.entries(shape.types).map(([value, { name }]) => ({ value, label: name }))}
        onChange={editing.layOut}
      />
      <div class="field">
        <span class="field-label">重ねている物</span>
        <div class="composer-items">
          {editing.shown.value.map((item) => (
            <span key={item.id}>
              <Chip chosen={item.id === selected.value} onPress={() => editing.select(item.id)}>
                {itemName(item, shape)}
              </Chip>
              {isOverlay(item) && (
                <IconButton
                  icon="close"
                  label="削除"
                  onPress={() => editing.change(editing.items.peek().filter(({ id }) => id !== item.id))}
                />
              )}
            </span>
          ))}
          <Button icon="plus" onPress={() => setAdding(true)}>
            足す
          </Button>
        </div>
      </div>
      {isAdding && <AddSheet editing={editing} onClose={() => setAdding(false)} />}
    </section>
  );
}
