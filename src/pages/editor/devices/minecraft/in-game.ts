import type { SandpourSettings, SandpourView } from '../../../../rules/devices/game-server.ts';
import { clamp } from '../../../../rules/values.ts';
import { ask, failureText } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { pcToast } from '../../ui/index.ts';

/** How the game's own plugin places blocks. It takes changes at once, and those of a stopped server at its next start. */

const PATH = '/api/mc-server/plugin-settings';

export const inGame = createStore<SandpourView>((setId) => ask('GET', `${PATH}?setId=${setId}`));

/** Null while the plugin has told nothing. */
export function settingsIn(view: SandpourView): Partial<SandpourSettings> | null {
  if (!view.available) return null;
  return view.running ? view : { ...view.cache, ...view.reservation };
}

/** The plugin's word counts: until it has answered, everything looks as before. */
export async function changeInGame(change: Partial<SandpourSettings>): Promise<void> {
  const setId = inGame.owner.peek();
  const [[key, value] = []] = Object.entries(change);
  const answer = await ask<SandpourView>('POST', PATH, { body: { setId: Number(setId), key, value } });
  // While the game's console doesn't answer, for one that starts, nobody has taken the change.
  const taken = answer.ok && answer.data.available ? answer.data : null;
  if (!taken) pcToast(failureText(answer, '保存できませんでした'));
  if (setId !== inGame.owner.peek()) return;
  if (taken) inGame.set(taken);
  else await inGame.read();
}

type Speed = number | 'max';

export const SLOWEST = 1;
export const FASTEST = 10;

/** From "max" either way leads back to the last number. */
export function nextSpeed(speed: Speed, step: 1 | -1, lastNumber: number): Speed {
  return speed === 'max' ? lastNumber : clamp(speed + step, SLOWEST, FASTEST);
}

const TICKS_PER_SECOND = 20;

export function speedNote(speed: Speed): string {
  return speed === 'max' ? 'MAX＝狙った列を一気に埋める' : `1秒に${speed * TICKS_PER_SECOND}個`;
}
