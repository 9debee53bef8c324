import { Button, Icon } from '../../../ui/index.ts';
import { searchStore } from '../place.ts';
import { storeList } from '../store-list.ts';
import { worksWith } from '../works.ts';

/** Below the search for overlays: others may have made what is looked for. */
export function FindNote({ words }: { words: string }) {
  const count = words ? worksWith(words, storeList.value.works).length : 0;
  if (count === 0) return null;
  return (
    <p class="store-note">
      <Icon name="bag" />
      <span>{`みんなの作品にも「${words}」が ${count}件 あります`}</span>
      <Button dense onPress={() => searchStore(words)}>
        ストアで見る →
      </Button>
    </p>
  );
}
