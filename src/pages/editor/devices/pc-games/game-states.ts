import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { GameStatus, ModStatus } from '../../../../rules/devices/device-records.ts';
import { type Answer, ask, reasonOf, whyUnread } from '../../saving/request.ts';
import { pcToast } from '../../ui/index.ts';
import { isPreparing, type Told } from './game-card.ts';
import { sendGameById } from './send-games.ts';

/** How it stands with the PC games of the open set. They are asked for as long as somebody sees their cards. */

const SOON_MS = 300;
const PREPARING_MS = 1_000;
const USUAL_MS = 5_000;
/** A program takes its time to be there. */
const GAME_START_MS = 2_000;
const MOD_START_MS = 3_000;
/** The streamer looks for a folder. */
const DIALOG_LIMIT_MS = 11 * 60_000;

export const gameStates = signal<Readonly<Record<string, Told<GameStatus | ModStatus>>>>({});
let ids: readonly string[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;
let areSeen = () => false;

const pathOf = (id: string) => `/api/${sendGameById(id)?.mod ? 'mods' : 'games'}/${encodeURIComponent(id)}`;

export function followGames(needed: ReadonlySignal<readonly string[]>, isSeen: () => boolean): void {
  areSeen = isSeen;
  // Each change of a rule makes a new list of the same games.
  const names = computed(() => needed.value.join(' '));
  effect(() => {
    ids = names.value ? names.value.split(' ') : [];
    gamePoll();
  });
}

function gamePoll(delayMs = 0) {
  clearTimeout(timer);
  if (ids.length > 0) timer = setTimeout(readAll, delayMs);
}

async function readAll() {
  if (!areSeen()) return gamePoll(USUAL_MS);
  const mine = timer;
  const told = await Promise.all(
    ids.map(async (id) => [id, toldIn(await ask('GET', `${pathOf(id)}/status`))] as const),
  );
  gameStates.value = { ...gameStates.value, ...Object.fromEntries(told) };
  // Something was pressed meanwhile, and is looked after sooner.
  if (mine === timer) gamePoll(told.some(([, one]) => isPreparing(one)) ? PREPARING_MS : USUAL_MS);
}

/** A game that couldn't be installed is told of in an answer that is none the worse for it. */
function toldIn(answer: Answer): Told<GameStatus | ModStatus> {
  const isReadable = answer.status >= 200 && answer.status < 300 && typeof answer.data.ok === 'boolean';
  if (isReadable) return answer.data as Told<GameStatus | ModStatus>;
  return { ok: false, error: answer.ok ? '' : whyUnread(answer) };
}

type Deed = 'install' | 'uninstall' | 'launch' | 'pick-dir' | 'open-dir';

interface Done {
  already?: boolean;
  canceled?: boolean;
  message?: string;
}

/** What the streamer hears when the program has no words of its own. */
const MOD_DONE: Readonly<Record<Deed, string>> = {
  install: 'Mod を入れました',
  uninstall: 'Mod を削除しました（ゲームは元どおり）',
  launch: 'ゲームを起動しました（立ち上がるまで少し待ってください）',
  'pick-dir': 'ゲームの場所を覚えました',
  'open-dir': '',
};

export async function gameDo(id: string, deed: Deed): Promise<void> {
  const isMod = sendGameById(id)?.mod === true;
  const answer = await ask<Done>('POST', `${pathOf(id)}/${deed}`, { limitMs: DIALOG_LIMIT_MS });
  const news = answer.ok ? (isMod ? modNews : gameNews)(deed, answer.data) : reasonOf(answer, whyUnread(answer));
  if (news) pcToast(news);
  gamePoll(deed !== 'launch' ? SOON_MS : isMod ? MOD_START_MS : GAME_START_MS);
}

function modNews(deed: Deed, { canceled, message }: Done): string {
  return canceled || !MOD_DONE[deed] ? '' : message || MOD_DONE[deed];
}

/** An install shows on the card how it goes. */
function gameNews(deed: Deed, { already }: Done): string {
  if (deed !== 'launch') return '';
  return already ? 'もう起動しています' : 'ゲームを起動しました（立ち上がるまで少し待ってください）';
}
