import { computed } from '@preact/signals';
import { actionUsesMc } from '../../../../rules/steps.ts';
import { boot, hasWebGame, multiGameById } from '../../boot.ts';
import { sendGameById, sendGamesState } from '../../devices/pc-games/index.ts';
import { place } from '../../frame/place.ts';
import { actions, actionsState } from './rules.ts';
import { actionGames, actionUsesPavlok, actionUsesRoblox, actionUsesRobloxEgg, actionWebGames } from './uses.ts';

/** What the open set's rules connect to. Beside them stands a panel for each, and nothing else. */
export interface SetNeeds {
  minecraft: boolean;
  /** Games on this computer that the program can install or start, in order of first use. */
  games: readonly string[];
  /** Those of the browser that the account may use. */
  webGames: readonly string[];
  /** Those for several players. */
  multiGames: readonly string[];
  /** Those that the account may use no more. None before the site has said which it may. */
  missingWebGames: readonly string[];
  roblox: boolean;
  robloxEgg: boolean;
  pavlok: boolean;
}

/** Most sets need no more. A panel that comes only to go again would move this one's buttons under the pointer. */
const BEFORE_READ: SetNeeds = {
  minecraft: true,
  games: [],
  webGames: [],
  multiGames: [],
  missingWebGames: [],
  roblox: false,
  robloxEgg: false,
  pavlok: false,
};
/** When the rules can't be read, all that may be of use can be reached, and nothing of the set before. */
const UNKNOWN: SetNeeds = { ...BEFORE_READ, roblox: true, robloxEgg: true, pavlok: true };

const usedGames = computed(() => [...new Set(actions.value?.flatMap(actionGames))]);
const usedWebGames = computed(() => [...new Set(actions.value?.flatMap(actionWebGames))]);

export const setNeeds = computed((): SetNeeds => {
  const rules = actions.value;
  if (!rules) return actionsState.value.is === 'failed' ? UNKNOWN : BEFORE_READ;
  return {
    minecraft: rules.some(actionUsesMc),
    games: usedGames.value.filter(isHandledHere),
    webGames: usedWebGames.value.filter(hasWebGame),
    multiGames: usedWebGames.value.filter(multiGameById),
    missingWebGames: boot.STUDIO_EARLY ? [] : usedWebGames.value.filter((id) => !hasWebGame(id) && !multiGameById(id)),
    roblox: rules.some(actionUsesRoblox),
    robloxEgg: rules.some(actionUsesRobloxEgg),
    pavlok: rules.some(actionUsesPavlok),
  };
});

/** Without the list of games none is left out: one that is installed stays within reach. */
function isHandledHere(id: string): boolean {
  const game = sendGameById(id);
  return (place.inProgram && sendGamesState.value.is === 'failed') || Boolean(game?.downloadUrl || game?.mod);
}

/** Some rules do nothing without the program. */
export const needsProgram = computed(() => usedGames.value.length > 0 || actions.value?.some(actionUsesMc) === true);

export const needsGameList = computed(() => usedGames.value.length + usedWebGames.value.length > 0);

/** Null while there is something to connect to. A game counts also when the program has no panel for it. */
export const hintForNoNeeds = computed(() => {
  const { minecraft, roblox, pavlok } = setNeeds.value;
  if (needsGameList.value || minecraft || roblox || pavlok) return null;
  return actions.value?.length
    ? 'このセットの演出は、つなぐ物（マイクラのサーバー・ゲームなど）を使いません'
    : '演出を足すと、ここにつなぐ物（マイクラのサーバー・ゲームなど）が出ます';
});
