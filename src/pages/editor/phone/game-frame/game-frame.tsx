import { computed } from '@preact/signals';
import { useEffect, useState } from 'preact/hooks';
import type { GameValues } from '../../../../rules/editor/browser-games.ts';
import type { GameSettings } from '../../sets/game-settings/index.ts';
import { gamePicture } from '../../sets/games/index.ts';
import { Reading } from '../../ui/index.ts';
import { createFrameEditing, type FrameEditing } from './editing.ts';
import { shapeOfGame, storedItems } from './layout.ts';
import { StackingList } from './list.tsx';
import { Stage } from './stage.tsx';
import { Tools, Turning } from './tools.tsx';

interface FramedGame extends GameSettings {
  set: { readonly id: number } | null;
}

/** Each set's steps can be taken back as long as the page lives. */
const known = new Map<string, FrameEditing>();

function editingOf({ game, set, record }: FramedGame): FrameEditing | null {
  const key = `${game.id}/${set?.id}`;
  const shape = shapeOfGame(game.id);
  if (!known.has(key) && shape) {
    const values = computed((): GameValues => record.value.value ?? {});
    known.set(key, createFrameEditing({ shape, values, write: record.change }));
  }
  return known.get(key) ?? null;
}

/** What the phone streams: the game, and overlays around it. */
export function GameFrame({ game }: { game: FramedGame }) {
  const { record } = game;
  const editing = editingOf(game);
  const [isRead, setRead] = useState(false);
  useEffect(() => {
    let isOpen = true;
    // Another device may have made a layout since the set was last open here.
    void record.read().then(() => {
      if (!isOpen || !editing) return;
      // Whoever opens this has the set played so from then on.
      const frItems = storedItems(editing.values.peek(), editing.items.peek());
      record.change({ frOn: true, frPlace: 'frame', frCtl: 'pic', frItems });
      setRead(true);
    });
    return () => {
      isOpen = false;
    };
  }, [editing, record]);
  if (!editing) return null;
  return isRead || record.value.value?.frItems ? <Composer game={game} editing={editing} /> : <Reading />;
}

function Composer({ game: { game, shown }, editing }: { game: FramedGame; editing: FrameEditing }) {
  const { preview } = shown.value.declaration ?? {};
  const address = preview && gamePicture(preview, game.path);
  return (
    <section class="composer">
      <div class="composer-side">
        <Tools editing={editing} />
        <Turning editing={editing} />
      </div>
      <div class="composer-both">
        <Stage editing={editing} centre={{ address: address || '' }} />
        <StackingList editing={editing} />
      </div>
    </section>
  );
}
