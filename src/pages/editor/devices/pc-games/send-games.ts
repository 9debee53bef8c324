import type { SendGame } from '../../../../rules/editor/games.ts';
import type { Step } from '../../../../rules/records.ts';
import { listOf, shaped } from '../../../../rules/shape.ts';
import { isKeyOf } from '../../../../rules/values.ts';
import { askFor } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { SEND_GAME } from './send-game-shape.ts';

const list = createStore<readonly SendGame[]>(async () => {
  const answer = await askFor('/api/web/send-games', (games: unknown) => games);
  if (!answer.ok) return answer;
  if (!Array.isArray(answer.data)) return { ...answer, ok: false, data: {} };
  return { ...answer, data: shaped(listOf(SEND_GAME), answer.data) };
});
export const { value: sendGames, state: sendGamesState } = list;

/** For whoever needs it. Once it has failed, only the streamer has it read again. */
export function loadSendGames(): void {
  if (sendGamesState.peek().is === 'unread') void list.read();
}

export async function retrySendGames(): Promise<void> {
  const { is } = sendGamesState.peek();
  if (is === 'unread' || is === 'failed') await list.read();
}

export function sendGameById(id: unknown): SendGame | null {
  return sendGames.value?.find((game) => game.id === id) ?? null;
}

/** The step with its pick as the game calls it now. */
export function currentPick(step: Step): Step {
  const renamed = sendGameById(step.game)?.renamed ?? {};
  return isKeyOf(renamed, step.pick) ? { ...step, pick: renamed[step.pick] } : step;
}
