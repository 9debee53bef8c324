import { startRouletteSounds } from './roulette-sound.tsx';
import { saveRoulettes } from './tag-editing.ts';

/** The roulettes of the open set, which steps spin. */
export {
  actionLoops,
  giftRoulettes,
  lacksGifts,
  loadRoulettes,
  rouletteLoops,
  roulettes,
  watchDeleted,
} from './roulette-list.ts';
export { onGiftTagToggle } from './roulette-operations.ts';
export { openRouletteModal, RouletteWindow } from './roulette-window.tsx';
export { RouletteTags } from './tag-menu.tsx';

export function startRoulettes(): void {
  startRouletteSounds();
  saveRoulettes();
}
