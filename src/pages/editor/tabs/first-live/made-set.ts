import { computed, signal } from '@preact/signals';
import { giftOf } from '../../../../rules/editor/web-action.ts';
import { profile } from '../../account/index.ts';
import { actions, actionsSetId, toggleExec } from '../../rules/rule-list/index.ts';
import type { GameCard, OnMade } from '../../sets/games/index.ts';
import { currentSetId, openSet, showSet } from '../../sets/my-sets/index.ts';
import { pcToast } from '../../ui/index.ts';
import { goOnSoon } from './guide.ts';

/** The game that the guide leads to, and the set that was made for it on the way. */

export type GameKind = 'mc' | 'other';

interface MadeSet {
  id: number;
  name: string;
  kind: GameKind | null;
}

export const pickedKind = signal<GameKind | null>(null);
/** Who has a name in Minecraft plays Minecraft. */
export const flowGameKind = computed(() => pickedKind.value ?? (profile.value.value?.minecraftUsername ? 'mc' : null));

const made = signal<MadeSet | null>(null);
export const madeSet = computed(() => (made.value?.kind === flowGameKind.value ? made.value : null));
export const isMadeSetOpen = computed(() => madeSet.value !== null && madeSet.value.id === currentSetId.value);

/** The first rule of the set that a gift sets off. Null until its rules are there. */
export const flowMadeAct = computed(() => {
  if (!isMadeSetOpen.value || actionsSetId.value !== currentSetId.value) return null;
  return actions.value?.find((rule) => rule.enabled && giftOf(rule)) ?? null;
});

export function isMinecraft({ game, name }: Pick<GameCard, 'game' | 'name'>): boolean {
  return /minecraft|マイクラ|マインクラフト/i.test(game || name);
}

/** The set is in use from now on, and the guide stays where it is. */
export const flowMadeSet: OnMade = ({ id, name }, isStillHere) => {
  const kind = flowGameKind.peek();
  made.value = { id, name, kind };
  if (!isStillHere) return;
  void openSet(id, name);
  // For Minecraft there is more to do.
  if (kind === 'other') goOnSoon('gameset');
};

export function flowTryMade(): void {
  const rule = flowMadeAct.peek();
  if (rule) {
    toggleExec(rule.id);
    pcToast(`「${rule.name || giftOf(rule)}」を2秒後に動かします`);
    return;
  }
  pcToast('セットを読み込み中です。少し待ってからもう一度押してください');
  const { value: set } = madeSet;
  // Another one was opened since.
  if (set && !isMadeSetOpen.peek()) void openSet(set.id, set.name);
}

export function flowOpenMade(): void {
  const { value: set } = madeSet;
  if (set) void showSet(set.id, set.name);
}
