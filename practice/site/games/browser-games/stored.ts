import type { GameRule, GameValues } from '../../../../src/rules/editor/browser-games.ts';
import type { WebAction } from '../../../../src/rules/editor/rules.ts';
import { asRecord, numberOr } from '../../../../src/rules/values.ts';
import type { StreamerData } from '../../data/streamer-data.ts';
import { ruleOf } from '../../sets/rules.ts';
import { DECLARATIONS } from './declarations.ts';

/** What is stored for a game in a set. The looks of its gift list are stored twice: for the phone, and for the computer. */

export function settingsOf(data: StreamerData, game: string, set: unknown, isPc: boolean): GameValues {
  const { shared, pc, phone } = asRecord(data.account('browser_games')[`${set}/${game}`]);
  return { ...asRecord(shared), ...asRecord(isPc ? pc : phone) };
}

export function saveSettings(data: StreamerData, game: string, set: unknown, isPc: boolean, values: GameValues): void {
  const games = data.account('browser_games');
  const key = `${set}/${game}`;
  const pick = (isLook: boolean) =>
    Object.fromEntries(Object.entries(values).filter(([name]) => name.startsWith('gl') === isLook));
  const looks = { [isPc ? 'pc' : 'phone']: pick(true) };
  data.saveAccount('browser_games', { ...games, [key]: { ...asRecord(games[key]), shared: pick(false), ...looks } });
}

/** The set's rules, as far as they are about the game. */
export function rulesFor(data: StreamerData, game: string, set: unknown): WebAction[] {
  return data
    .rows('actions')
    .filter(({ set_id }) => String(set_id) === String(set))
    .sort((a, b) => Number(a.sort_order) - Number(b.sort_order))
    .map(ruleOf)
    .filter(({ steps = [] }) => steps.some((step) => step?.type === 'webgame' && step.game === game));
}

/** As the game's own gift list shows them. */
export function shownRules(data: StreamerData, game: string, set: unknown): GameRule[] {
  return rulesFor(data, game, set)
    .filter(({ enabled }) => enabled)
    .map(({ name, triggerType, triggerData, steps = [] }) => ({
      trigger: {
        type: triggerType,
        giftName: String(triggerData?.giftName ?? ''),
        every: numberOr(triggerData?.count, 1),
      },
      effect: String(steps.find((step) => step?.game === game)?.pick ?? ''),
      label: name,
    }));
}

/** What a setting is until somebody changes it. */
export function settingValue(values: GameValues, game: string, key: string): unknown {
  return values[key] ?? DECLARATIONS[game]?.settings?.find(({ k }) => k === key)?.def;
}
