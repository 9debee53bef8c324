import type { GameCard } from '../cards.ts';
import { ownSetsOf } from '../catalogue.ts';
import { creation, gpInfo, makeSetOrAsk, type OnMade } from '../make-set.ts';
import { GameTile } from './game-tile.tsx';

interface GameOfferProps {
  card: GameCard;
  badge?: string;
  label?: string;
  /** Where the set goes in place of opening. */
  onMade?: OnMade;
  /** Without the button that tells more of it: the whole card does. */
  isShort?: boolean;
}

/** A game, and one press that makes a set for it. */
export function GameOffer({ card, badge, label, onMade, isShort }: GameOfferProps) {
  return (
    <GameTile
      card={card}
      badge={badge}
      label={label}
      isShort={isShort}
      ownSets={ownSetsOf(card).length}
      isCreating={creation.value?.key === card.key}
      isHeld={creation.value !== null}
      onInfo={() => gpInfo(card.key, '', onMade)}
      onNew={() => makeSetOrAsk(card.key, onMade)}
    />
  );
}
