import type { WebSet } from '../../../rules/editor/sets.ts';
import { gameOfSet } from '../games/index.ts';
import { MobileTab } from '../mobile/index.ts';
import { openPhoneGame, PhoneGameScreen, phoneGame } from '../phone-rules/index.ts';
import { Guarded } from '../ui/index.ts';

function openSet(set: WebSet) {
  const game = gameOfSet(set);
  if (game) openPhoneGame(game, { id: set.id, name: set.name });
}

/** The list of sets and games, or the one that is open. */
export function PhonePage() {
  const game = phoneGame.value;
  return (
    <main class="phone-page">
      <Guarded name="モバイル">{game ? <PhoneGameScreen game={game} /> : <MobileTab onOpen={openSet} />}</Guarded>
    </main>
  );
}
