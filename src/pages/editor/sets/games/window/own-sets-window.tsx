import type { WebSet } from '../../../../../rules/editor/sets.ts';
import { Button, Icon, Picture, Window } from '../../../ui/index.ts';
import { gpRecent, SetInfo, showSet } from '../../my-sets/index.ts';
import type { Choice, GameCard } from '../cards.ts';
import { ownSetsOf } from '../catalogue.ts';
import { closeGameWindow, makeSetOfChoice } from '../make-set.ts';
import { PlayButton } from '../web/play-button.tsx';

interface OwnSetsWindowProps {
  card: GameCard;
  /** What a new one would be made of. */
  choice: Choice;
}

/** So that nobody makes a set for the second time who only wants to play it. */
export function OwnSetsWindow({ card, choice }: OwnSetsWindowProps) {
  const latestFirst = ownSetsOf(card).sort((a, b) => (gpRecent(a) < gpRecent(b) ? 1 : -1));
  const open = ({ id, name }: WebSet) => {
    closeGameWindow();
    return showSet(id, name || 'セット');
  };
  const makeNew = () => {
    closeGameWindow();
    return makeSetOfChoice(card, choice, { isSure: true });
  };
  return (
    <Window
      title={`${card.name}のセットがもうあります`}
      onClose={closeGameWindow}
      foot={
        <>
          <Button icon="plus" onPress={makeNew}>
            新しく作る
          </Button>
          <Button kind="quiet" onPress={closeGameWindow}>
            やめる
          </Button>
        </>
      }
    >
      <p>前に作ったセットを開けば、登録したギフトや演出もそのまま使えます。</p>
      <div class="game-sets">
        {latestFirst.map((set) => (
          <div key={set.id} class="game-set-row">
            <button type="button" class="game-set" onClick={() => open(set)}>
              <Picture address={set.thumbUrl || card.icon || card.cover} look="game-set-picture" />
              <SetInfo set={set} />
              開く
              <Icon name="next" />
            </button>
            {card.kind === 'web' && <PlayButton set={set} onPress={closeGameWindow} />}
          </div>
        ))}
      </div>
    </Window>
  );
}
