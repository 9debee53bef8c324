import type { Action } from '../../../rules/records.ts';
import { textOf } from '../../../rules/text.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { askSite } from '../../lib/ask-site.ts';
import type { Services } from '../../services.ts';

const LIMIT_MS = 10_000;

/**
 * The member site plays its browser games by itself when a gift comes, but a trial it must be asked for. `siteId`: the
 * rule's id there. Gives why nothing is to be seen.
 */
export async function tryInBrowserGames(
  { config, db }: Pick<Services, 'config' | 'db'>,
  { setId, steps = [] }: Action,
  siteId: string | undefined,
): Promise<string | null> {
  const games = new Set(steps.flatMap((step) => (step?.type === 'webgame' && step.game ? [textOf(step.game)] : [])));
  const set = setId && db.getLocalSetRemoteId(setId);
  const limits = { timeLimitMs: LIMIT_MS };
  try {
    for (const game of games) {
      const address = `/api/web/games/${encodeURIComponent(game)}`;
      const { rules } = asRecord(await askSite(config, `${address}/set/${set}`, undefined, limits));
      const rule = asList(rules).find((one) => String(asRecord(one)._aid) === siteId);
      const { listeners } = asRecord(await askSite(config, `${address}/command`, { name: 'test', rule }, limits));
      if (!listeners) return 'ゲームが繋がっていません。上の「開く」でゲームを開いてから押してください。';
    }
    return null;
  } catch {
    return '送れませんでした';
  }
}
