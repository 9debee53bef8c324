import { type ReadonlySignal, signal } from '@preact/signals';
import type { WebSet } from '../../../../../rules/editor/sets.ts';
import { openEarly } from '../../../frame/early-window.ts';
import { rememberedHere, rememberHere } from '../../../saving/browser-storage.ts';
import { pcToast } from '../../../ui/index.ts';
import { loadSets, turnToSet } from '../../my-sets/index.ts';
import { isTokenMissing } from './addresses.ts';
import { playUrlOf } from './framed.ts';
import { openRoom } from './rooms.ts';
import { findWebGame, type WebGame } from './web-games.ts';

const STORED = 'qvr.mbTouched';

const played = signal(Number(rememberedHere(STORED)) || null);
/** The set that was played last in this window. */
export const playedSet: ReadonlySignal<number | null> = played;

export function notePlayed(id: number): void {
  played.value = id;
  rememberHere(STORED, String(id));
}

const starting = signal<number | null>(null);
/** The set that is about to be the one in use, and to open. One at a time. */
export const startingSet: ReadonlySignal<number | null> = starting;

/** The game that a set is played with: the first one that its rules name. */
export function gameOfSet({ webGames = [] }: WebSet): WebGame | undefined {
  return webGames.map(findWebGame).find(Boolean);
}

/** Makes the set the one in use, so that its gifts count. False: it isn't, and the streamer has been told why. */
export async function takeSet(id: number): Promise<boolean> {
  starting.value = id;
  const answer = await turnToSet(id);
  starting.value = null;
  if (answer.ok) notePlayed(id);
  else pcToast(answer.message || 'このセットに切り替えられませんでした');
  return answer.ok;
}

/** With the set in use, its game opens. */
export async function playSet(set: WebSet): Promise<void> {
  const game = gameOfSet(set);
  if (!game || starting.peek() !== null || isTokenMissing()) return;
  const early = openEarly();
  if (early.isStopped) {
    pcToast('新しいタブを開けませんでした（ブラウザがポップアップを止めています）');
    return;
  }
  if (!(await takeSet(set.id))) {
    early.close();
    return;
  }
  if (game.isMulti) openRoom(game.id, { into: early.window });
  else early.show(playUrlOf(game, set.id));
  void loadSets();
}
