import { signal } from '@preact/signals';
import type { SetTemplate } from '../../../rules/editor-records.ts';
import { numberOr } from '../../../rules/values.ts';
import { noteView } from '../frame/still-here.ts';
import { ask, type Failure, failureText, LONG_LIMIT_MS } from '../saving/request.ts';
import { loadSets, sets, showMadeSet } from '../sets/index.ts';
import { pcToast } from '../ui/index.ts';
import type { Choice, GameCard } from './cards.ts';
import { gameByKey, ownSetsOf } from './catalogue.ts';

/** From a game to a set that works: one press. */

/** What the window shows of a game. */
export type GameWindow =
  | { is: 'info'; card: GameCard; wrong: string; onMade?: OnMade | undefined }
  /** The streamer has sets of this game already. */
  | { is: 'own sets'; card: GameCard; choice: Choice };

/** Takes a new set in place of its opening. `isStillHere`: the streamer does nothing else by now. */
export type OnMade = (made: Pick<MadeSet, 'setId' | 'name'>, isStillHere: boolean) => unknown;

export const gameWindow = signal<GameWindow | null>(null);

/** The set that is being made. One at a time. */
export const creation = signal<{ key: string; choice: string; isInWindow: boolean } | null>(null);

export function gpInfo(key: string, wrong = '', onMade?: OnMade): void {
  const card = gameByKey(key);
  if (card) gameWindow.value = { is: 'info', card, wrong, onMade };
}

export function gpClose(): void {
  gameWindow.value = null;
}

/** Makes a set at once, unless there is something to choose. */
export async function gpNew(key: string, onMade?: OnMade): Promise<void> {
  const card = gameByKey(key);
  const [choice, ...others] = card?.tpls ?? [];
  if (card && choice && others.length === 0) await gpCreate(card, choice, { onMade });
  else gpInfo(key, '', onMade);
}

interface MakeOptions {
  /** Also when there are sets of the game. */
  isSure?: boolean;
  onMade?: OnMade | undefined;
}

export async function gpCreate(
  card: GameCard,
  choice: Choice,
  { isSure = false, onMade }: MakeOptions = {},
): Promise<void> {
  if (creation.peek()) return;
  const { key } = card;
  const isInWindow = gameWindow.peek() !== null;
  const isStillHere = noteView();
  sayInWindow('');
  creation.value = { key, choice: choice.id, isInWindow };
  try {
    if (!isSure && !onMade) {
      // On another tab, the list may never have been read.
      if (!sets.peek()) await loadSets();
      if (ownSetsOf(card).length > 0) {
        gameWindow.value = { is: 'own sets', card, choice };
        return;
      }
    }
    const made = await createFrom(choice);
    if ('reason' in made) {
      if (isInWindow) sayInWindow(made.reason);
      else if (isStillHere()) gpInfo(key, made.reason, onMade);
      else pcToast(made.reason);
      return;
    }
    if (isInWindow) gpClose();
    showMade(made, isInWindow || isStillHere(), onMade);
  } finally {
    creation.value = null;
  }
}

export function showMade({ setId, name, droppedImages }: MadeSet, isStillHere: boolean, onMade?: OnMade): void {
  if (droppedImages > 0) pcToast(`画像 ${droppedImages}件が見つからず、画像なしで作成しました`);
  if (!onMade) return void showMadeSet(setId, name, isStillHere);
  void loadSets();
  onMade({ setId, name }, isStillHere);
}

/** What went wrong, in the window that is open. Empty for a new attempt. */
function sayInWindow(wrong: string) {
  const { value: shown } = gameWindow;
  if (shown?.is === 'info') gameWindow.value = { ...shown, wrong };
}

interface MadeSet {
  setId: string;
  name: string;
  droppedImages: number;
}
type Made = MadeSet | { reason: string };

function createFrom(choice: Choice): Promise<Made> {
  if ('template' in choice) return createSetFromTemplate(choice.template);
  if ('webGame' in choice) return create(`/api/web/games/${encodeURIComponent(choice.webGame.id)}/new-set`);
  return create(`/api/web/send-games/${encodeURIComponent(choice.modGame)}/new-set`);
}

/** Its world and plugins come while the streamer looks at the rules. */
export async function createSetFromTemplate({ id, name }: SetTemplate): Promise<Made> {
  const answer = await ask('GET', `/api/web/templates/${encodeURIComponent(id)}/share-code`, {
    limitMs: LONG_LIMIT_MS,
  });
  const code = answer.ok && answer.data.share_code;
  if (!code) return { reason: reasonOf(answer) };
  const made = await create('/api/web/sets/import-code', { code });
  return 'reason' in made ? made : { ...made, name: name || 'セット' };
}

async function create(path: string, body = {}): Promise<Made> {
  const answer = await ask('POST', path, { body, limitMs: LONG_LIMIT_MS });
  const { setId, name, droppedImages } = answer.data;
  if (!answer.ok || !setId) return { reason: reasonOf(answer) };
  return { setId: String(setId), name: String(name || 'セット'), droppedImages: numberOr(droppedImages, 0) };
}

function reasonOf(answer: Pick<Failure, 'status' | 'data' | 'message'>): string {
  const { error } = answer.data;
  return failureText(answer, typeof error === 'string' && error ? error : '作成に失敗しました');
}
