import { errorText } from '../../common/error-text.ts';
import type { Steps } from '../../rules/records.ts';
import type { Services } from '../services.ts';
import { runAtSite } from './site-runs.ts';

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
  /** Hears why the steps did nothing. */
  skipped?: (reason: string) => void;
}

export function createRoblox({ config, emitters }: Pick<Services, 'config' | 'emitters'>): Roblox {
  return {
    async runRobloxSteps(steps, times, intervalMs, { test = false, label = '', units = 1, skipped } = {}) {
      if (!config.AUTH_TOKEN) {
        emitters.emitLog('⚠️ Roblox: ログインしていないため送れません');
        skipped?.('ログインしていません');
        return;
      }
      await runAtSite(config, 'roblox', { steps, times, intervalMs, test, label, units }).catch((error) => {
        emitters.emitLog(`⚠️ Roblox: 送れませんでした（${errorText(error)}）`);
        skipped?.(errorText(error));
      });
    },
  };
}
