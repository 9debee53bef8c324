import { computed } from '@preact/signals';
import type { GameValues } from '../../../rules/editor/browser-games.ts';
import type { PhoneGame } from '../phone-rules/index.ts';
import { createFrameEditing, type FrameEditing } from './editing.ts';
import { shapeOfGame } from './layout.ts';
import { StackingList } from './list.tsx';

/** Each set's steps can be taken back as long as the page lives. */
const known = new Map<string, FrameEditing | null>();

function editingOf({ game, set, record }: PhoneGame): FrameEditing | null {
  const key = `${game.id}/${set.id}`;
  const shape = shapeOfGame(game.id);
  if (!known.has(key) && shape) {
    const values = computed((): GameValues => record.value.value ?? {});
    known.set(key, createFrameEditing({ shape, values, write: record.change }));
  }
  return known.get(key) ?? null;
}

/** What the phone streams: the game, and overlays around it. */
export function GameFrame({ game }: { game: PhoneGame }) {
  const editing = editingOf(game);
  if (!editing) return null;
  return (
    <section class="composer">
      <StackingList editing={editing} />
    </section>
  );
}
