import type { FrameEditing } from './editing.ts';
import { itemName } from './shelf/index.ts';

/** What stands in front of what, the front first. */
export function StackingList({ editing }: { editing: FrameEditing }) {
  return (
    <ol>
      {[...editing.shown.value].reverse().map((item) => (
        <li key={item.id}>{itemName(item, editing.shape)}</li>
      ))}
    </ol>
  );
}
