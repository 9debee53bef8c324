import { signal } from '@preact/signals';
import type { SetTemplate } from '../../../../rules/editor/games.ts';
import { noteView } from '../../frame/still-here.ts';
import { topTab } from '../../frame/tabs.ts';
import { ask, type Failure, failureText, LONG_LIMIT_MS, reasonOf } from '../../saving/request.ts';
import { pcToast } from '../../ui/index.ts';
import { isUnclear, loadSets, makeSet, makeSetOfCode, type NewSet, sets, showMadeSet } from '../my-sets/index.ts';
import type { Choice, GameCard } from './cards.ts';
import { gameByKey, ownSetsOf } from './catalogue.ts';

/** From a game to a set that works: one press. */

/** What the window shows of a game. */
export type GameWindow =
  | { is: 'info'; card: GameCard; wrong: string; onMade?: OnMade | undefined }
  /** The streamer has sets of this game already. */
  | { is: 'own sets'; card: GameCard; choice: Choice };

/**
 * Takes a new set in place of its opening. `isStillHere`: the streamer does nothing else by now. False: it couldn't be
 * taken.
 */
export type OnMade = (made: Pick<NewSet, 'id' | 'name'>, isStillHere: boolean) => unknown;

export const gameWindow = signal<GameWindow | null>(null);

/** The set that is being made. One at a time. */
export const creation = signal<{ key: string; choice: string; isInWindow: boolean } | null>(null);

export function gpInfo(key: string, wrong = '', onMade?: OnMade): void {
  const card = gameByKey(key);
  if (card) gameWindow.value = { is: 'info', card, wrong, onMade };
}

export function closeGameWindow(): void {
  gameWindow.value = null;
}

/** Makes a set at once, unless there is something to choose. */
export async function makeSetOrAsk(key: string, onMade?: OnMade): Promise<void> {
  const card = gameByKey(key);
  const [choice, ...others] = card?.tpls ?? [];
  if (card && choice && others.length === 0) await makeSetOfChoice(card, choice, { onMade });
  else gpInfo(key, '', onMade);
}

/** Those that couldn't be taken. The next press for the same hands them over again, and makes no second one. */
const untaken = new Map<string, NewSet>();

interface MakeOptions {
  /** Also when there are sets of the game. */
  isSure?: boolean;
  onMade?: OnMade | undefined;
}

export async function makeSetOfChoice(
  card: GameCard,
  choice: Choice,
  { isSure = false, onMade }: MakeOptions = {},
): Promise<void> {
  if (creation.peek()) return;
  const { key } = card;
  const isInWindow = gameWindow.peek() !== null;
  const isStillHere = noteView();
  // Its sets stand above the card.
  const isReal = topTab.peek()?.name === 'real';
  sayInWindow('');
  creation.value = { key, choice: choice.id, isInWindow };
  try {
    // What an earlier press may have made isn't an older set of the streamer's.
    if (!isSure && !onMade && !isReal && !isUnclear(keyOf(choice))) {
      // On another tab, the list may never have been read.
      if (!sets.peek()) await loadSets();
      if (ownSetsOf(card).length > 0) {
        gameWindow.value = { is: 'own sets', card, choice };
        return;
      }
    }
    const made = (onMade && untaken.get(keyOf(choice))) ?? (await createFrom(choice, isReal));
    if ('reason' in made) {
      if (isInWindow) sayInWindow(made.reason);
      else if (isStillHere()) gpInfo(key, made.reason, onMade);
      else pcToast(made.reason);
      return;
    }
    if (isInWindow) closeGameWindow();
    const madeFor = 'webGame' in choice ? choice.webGame : undefined;
    const isTaken = await showMade(made, isInWindow || isStillHere(), { onMade, madeFor });
    if (isTaken === false) untaken.set(keyOf(choice), made);
    else untaken.delete(keyOf(choice));
  } finally {
    creation.value = null;
  }
}

export function showMade(
  { id, name, droppedImages }: NewSet,
  isStillHere: boolean,
  { onMade, madeFor }: { onMade?: OnMade | undefined; madeFor?: string | undefined } = {},
): unknown {
  if (droppedImages > 0) pcToast(`画像 ${droppedImages}件が見つからず、画像なしで作成しました`);
  if (!onMade) return void showMadeSet(id, name, isStillHere, madeFor);
  void loadSets();
  return onMade({ id, name }, isStillHere);
}

/** What went wrong, in the window that is open. Empty for a new attempt. */
function sayInWindow(wrong: string) {
  const { value: shown } = gameWindow;
  if (shown?.is === 'info') gameWindow.value = { ...shown, wrong };
}

type Made = NewSet | { reason: string };

/** Equal for all presses that want the same set. */
function keyOf(choice: Choice): string {
  return 'template' in choice ? keyOfTemplate(choice.template) : choice.id;
}

function keyOfTemplate({ id }: SetTemplate): string {
  return `template ${id}`;
}

async function createFrom(choice: Choice, isReal: boolean): Promise<Made> {
  if ('template' in choice) return createSetFromTemplate(choice.template);
  const { name } = choice;
  const answer = await makeSet({
    key: keyOf(choice),
    ...requestFor(choice),
    ...(isReal && { body: { tab: 'real' } }),
    isLike: (set) =>
      ('webGame' in choice && set.webGames?.includes(choice.webGame)) ||
      set.categoryName === name ||
      set.name.includes(name),
  });
  return answer.ok ? answer.data : notMade(answer);
}

function requestFor(choice: Exclude<Choice, { template: SetTemplate }>) {
  if ('robloxGame' in choice) {
    const { robloxGame: game } = choice;
    return { path: '/api/web/roblox/new-set', body: game ? { game } : {} };
  }
  const [games, game] = 'webGame' in choice ? ['games', choice.webGame] : ['send-games', choice.modGame];
  return { path: `/api/web/${games}/${encodeURIComponent(game)}/new-set` };
}

/** Its world and plugins come while the streamer looks at the rules. */
export async function createSetFromTemplate(template: SetTemplate): Promise<Made> {
  const { id, name } = template;
  const answer = await ask('GET', `/api/web/templates/${encodeURIComponent(id)}/share-code`, {
    limitMs: LONG_LIMIT_MS,
  });
  const code = answer.ok && answer.data.share_code;
  if (!code) return notMade(answer);
  const made = await makeSetOfCode(String(code), keyOfTemplate(template));
  return made.ok ? { ...made.data, name: name || 'セット' } : notMade(made);
}

function notMade(answer: Omit<Failure, 'ok'>): Made {
  return { reason: reasonOf(answer, failureText(answer, '作成に失敗しました')) };
}
