import type { WebSet } from '../../../../../rules/editor/sets.ts';
import { Button } from '../../../ui/index.ts';
import { playSet, startingSet } from './play.ts';

interface PlayButtonProps {
  set: WebSet;
  isMain?: boolean;
  /** Before the game opens. */
  onPress?(): unknown;
}

export function PlayButton({ set, isMain = false, onPress }: PlayButtonProps) {
  const starting = startingSet.value;
  return (
    <Button
      kind={isMain ? 'main' : 'normal'}
      icon="play"
      busy={starting === set.id}
      disabled={starting !== null && starting !== set.id}
      onPress={() => {
        onPress?.();
        return playSet(set);
      }}
    >
      プレイ
    </Button>
  );
}
