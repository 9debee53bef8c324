import type { Steps } from '../../rules/records.ts';
import { asRecord } from '../../rules/values.ts';
import { fetchWeb } from '../lib/ask-web.ts';
import { errorText } from '../lib/guard.ts';
import type { Services } from '../services.ts';

/** Roblox games. They run elsewhere and fetch what they are to do from the member site. */
export interface Roblox {
  /** Settles when the member site has taken the steps, and never fails. */
  runRobloxSteps(steps: Steps, times: number, intervalMs: number, options?: RobloxOptions): Promise<void>;
}

export interface RobloxOptions {
  /** The streamer tries the steps by hand. */
  test?: boolean;
  /** The rule's name. */
  label?: string;
  /** Gifts that set the rule off; 0 for what belongs to a message that has counted them already. */
  units?: number;
}

const REQUEST_TIMEOUT_MS = 20_000;

export function createRoblox({ config, emitters }: Pick<Services, 'config' | 'emitters'>): Roblox {
  return {
    async runRobloxSteps(steps, times, intervalMs, { test = false, label = '', units = 1 } = {}) {
      if (!config.AUTH_TOKEN) {
        emitters.emitLog('⚠️ Roblox: ログインしていないため送れません');
        return;
      }
      try {
        const response = await fetchWeb(`${config.MEMBER_SITE_URL}/api/web/roblox/run`, {
          method: 'POST',
          headers: { authorization: `Bearer ${config.AUTH_TOKEN}`, 'content-type': 'application/json' },
          body: JSON.stringify({ steps, times, intervalMs, test, label, units }),
          signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
        });
        const answer = asRecord(await response.json().catch(() => null));
        if (!response.ok || answer.ok === false) {
          throw new Error(typeof answer.error === 'string' && answer.error ? answer.error : `HTTP ${response.status}`);
        }
      } catch (error) {
        emitters.emitLog(`⚠️ Roblox: 送れませんでした（${errorText(error)}）`);
      }
    },
  };
}
