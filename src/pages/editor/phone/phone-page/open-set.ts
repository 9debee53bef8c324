import { findWebGame, gameOfSet, startingSet, takeSet } from '../../sets/games/index.ts';
import { leaveDeletedSet, loadSets, registerShowSet, sets } from '../../sets/my-sets/index.ts';
import { pcToast } from '../../ui/index.ts';
import { closePhoneGame, openPhoneGame, phoneGame } from '../phone-rules/index.ts';

/** On the phone a set opens as the game that it is played with. */
export function showSetsHere(): void {
  registerShowSet(async (id, name, madeFor) => {
    const set = sets.peek()?.find((one) => one.id === Number(id));
    const game = set ? gameOfSet(set) : findWebGame(madeFor);
    if (!game) {
      pcToast('このセットにはスマホのゲームの行がありません。パソコンで開いてください。');
      return false;
    }
    if (startingSet.peek() !== null) return false;
    const before = phoneGame.peek();
    // Nobody shall work on a set that isn't in use: its gifts would do nothing.
    const isTaken = await takeSet(Number(id));
    void loadSets();
    if (!isTaken || phoneGame.peek() !== before) return false;
    openPhoneGame(game, { id: Number(id), name });
    return true;
  });
  leaveDeletedSet(() => phoneGame.value?.set?.id ?? null, closePhoneGame);
}
