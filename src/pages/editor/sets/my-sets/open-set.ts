import { batch, computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals';
import { place } from '../../frame/place.ts';
import { markedTab, setTopTab, topTab } from '../../frame/tabs.ts';
import { remember, remembered } from '../../saving/browser-storage.ts';
import { type Answer, ask } from '../../saving/request.ts';
import { flushSaves } from '../../saving/save-gate.ts';
import { pcToast } from '../../ui/index.ts';
import { noteSeen } from './new-set.ts';
import { newestWish } from './newest-wish.ts';
import { loadSets, sets, showChange } from './set-list.ts';

/** The set that the streamer works on. What the page reads and writes of it names it by `currentSetId`. */

interface OpenSet {
  id: number;
  name: string;
  localId: number;
}

const STORED = 'qvr-openset';

const opened = signal<OpenSet | null>(null);
const isShown = signal(false);
const wished = signal<number | null>(null);
const reopening = signal(false);

/** The last one that was opened, also after it was left. */
export const currentSetId: ReadonlySignal<number | null> = computed(() => opened.value?.id ?? null);
export const currentSetName: ReadonlySignal<string> = computed(() => {
  const set = opened.value;
  return sets.value?.find(({ id }) => id === set?.id)?.name || set?.name || '';
});
/** Its id on this machine, which the Minecraft server and the counters go by. */
export const currentLocalSetId: ReadonlySignal<number | null> = computed(() => opened.value?.localId ?? null);

/** The set stands in the place of the list. Perhaps behind another tab. */
export const isSetShown: ReadonlySignal<boolean> = isShown;
/** The one that was asked for and isn't there yet. */
export const openingSetId: ReadonlySignal<number | null> = wished;
export const isReopening: ReadonlySignal<boolean> = reopening;

/** By then the member site knows of another open set, and says which one the stream uses. */
const IN_USE_MS = 3000;
let reread: ReturnType<typeof setTimeout> | undefined;

const openInOrder = newestWish(async (id, name) => {
  const answer = await turnToSet(id);
  if (!answer.ok) {
    // It is gone, and isn't looked for at the next start. After signing out it was never the guest's.
    if (answer.status === 404 && !isShown.peek()) remember(STORED, null);
    if (!place.isGuest || !reopening.peek()) pcToast(answer.message || 'このセットを開けませんでした');
    return false;
  }
  batch(() => {
    opened.value = { id: Number(id), name: name || 'セット', localId: answer.data.localSetId };
    isShown.value = true;
  });
  keepOpen();
  clearTimeout(reread);
  reread = setTimeout(loadSets, IN_USE_MS);
  return true;
});

/** Makes it the one that the program, its screens and its games work with. It needn't come into sight. */
export async function turnToSet(id: number | string): Promise<Answer<{ localSetId: number }>> {
  // What was changed in the last set is stored there before the server turns to the next one.
  await flushSaves();
  const answer = await ask<{ localSetId: number }>('POST', `/api/web/sets/${encodeURIComponent(id)}/active`);
  if (answer.ok) noteSeen(Number(id));
  return answer;
}

/** Answers whether it opened; a refusal has been told by then. The tab that is shown stays. */
export async function openSet(id: number | string, name: string): Promise<boolean> {
  const from = topTab.peek();
  wished.value = Number(id);
  const isOpen = await openInOrder(String(id), name);
  if (wished.value === Number(id)) wished.value = null;
  // That tab has a list of sets, and no place for an open one.
  if (isOpen && from?.name === 'real' && from === topTab.peek()) setTopTab('game', from);
  return isOpen;
}

/** `madeFor`: the game of the browser that it was just made for. The list may not have the set yet. */
type ShowSet = (id: number | string, name: string, madeFor?: string) => Promise<boolean>;

let show: ShowSet = (id, name) => {
  if (!['game', 'real'].includes(topTab.peek()?.name ?? '')) setTopTab('game');
  return openSet(id, name);
};

/** The phone's page has another place for sets. */
export function registerShowSet(showThere: ShowSet): void {
  show = showThere;
}

/** The same from any place of the page: the set comes into sight. */
export const showSet: ShowSet = (...set) => show(...set);

/** A set took its time to be made. `isStillHere`: the streamer does nothing else by now, and wants to see it. */
export async function showMadeSet(
  id: number | string,
  name: string,
  isStillHere: boolean,
  madeFor?: string,
): Promise<void> {
  if (isStillHere && wished.peek() === null) await showSet(id, name, madeFor);
  else await loadSets();
}

/** Leaves the set for the list that it was opened from. */
export function goBack(): void {
  const from = markedTab.peek();
  leaveSet();
  if (from && from !== topTab.peek()) setTopTab(from.name);
}

export function leaveSet(): void {
  if (!isShown.value) return;
  void flushSaves();
  remember(STORED, null);
  isShown.value = false;
  void loadSets();
}

/** A set that was deleted on another page or device takes nothing any more: nobody shall go on working on it. */
export function leaveDeletedSet(
  shownSet = () => (isShown.value ? currentSetId.value : null),
  leave: () => unknown = goBack,
): void {
  /** One that was just made may not be in the list yet. */
  let listed: number | null = null;
  effect(() => {
    const id = shownSet();
    const isListed = sets.value?.some((set) => set.id === id);
    if (id !== null && !isListed && id === listed) {
      untracked(leave);
      pcToast('セットが見つかりません');
    }
    listed = isListed ? id : null;
  });
}

/** Where the streamer was when the program ended. Until it is there, or refused, the list doesn't show either. */
export async function reopenSet(): Promise<void> {
  try {
    const { id, name, real } = JSON.parse(remembered(STORED) ?? '{}');
    const tab = topTab.peek()?.name;
    reopening.value = Boolean(id) && (tab === 'game' || (tab === 'real' && real));
    if (reopening.value) await openSet(id, name || 'セット');
  } catch {
    // Without a readable note the page begins with the list.
  }
  reopening.value = false;
}

/** The server has taken the new name. Another set may be open by now. */
export function noteNewName(id: number, name: string): void {
  showChange(id, { name });
  if (opened.value?.id !== id) return;
  opened.value = { ...opened.value, name };
  if (isShown.value) keepOpen();
}

function keepOpen() {
  const { id, name } = opened.value ?? {};
  remember(STORED, JSON.stringify({ id, name, real: markedTab.peek()?.name === 'real' }));
}
