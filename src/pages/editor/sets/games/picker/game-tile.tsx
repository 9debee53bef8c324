import { SiteRow } from '../../../account/index.ts';
import { Badge, Button } from '../../../ui/index.ts';
import { type GameCard, isOnTrial, sitesOf } from '../cards.ts';
import { GamePicture } from '../game-picture.tsx';

interface GameTileProps {
  card: GameCard;
  /** Behind its name. */
  badge?: string | undefined;
  /** What the button says that makes a set. */
  label?: string | undefined;
  /** Without the button that tells more of it: the whole card does. */
  isShort?: boolean | undefined;
  /** How many sets of it the streamer has. */
  ownSets: number;
  /** A set of it is being made. */
  isCreating: boolean;
  /** One set is made at a time. */
  isHeld: boolean;
  onInfo(): unknown;
  onNew(): unknown;
}

/** A game in the list. */
export function GameTile(props: GameTileProps) {
  const { card, badge, label = '新しく作る', ownSets, isShort, isCreating, isHeld, onInfo, onNew } = props;
  const { tpls, open } = card;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys have the button.
    <article class="game-tile" onClick={onInfo}>
      <GamePicture card={card}>
        <SiteRow usable={sitesOf(card)} />
      </GamePicture>
      <h3>
        <span data-no-i18n>{card.name}</span>
        {isOnTrial(card, Date.now()) && <Badge>β版</Badge>}
        {badge && <Badge>{badge}</Badge>}
      </h3>
      <p>{card.desc}</p>
      {ownSets > 0 && <p>{`✓ 自分のセット ${ownSets} 個`}</p>}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: presses beside the buttons do nothing. */}
      <div class="game-buttons" onClick={(event) => event.stopPropagation()}>
        {!isShort && (
          <Button dense kind="quiet" onPress={onInfo}>
            説明
          </Button>
        )}
        {open && (
          <Button dense kind={tpls.length > 0 ? 'quiet' : 'normal'} icon="play" onPress={open.onPress}>
            {open.label}
          </Button>
        )}
        {tpls.length > 0 && (
          <Button dense icon="plus" busy={isCreating} disabled={isHeld && !isCreating} onPress={onNew}>
            {isCreating ? '作成中…' : label}
          </Button>
        )}
      </div>
    </article>
  );
}
