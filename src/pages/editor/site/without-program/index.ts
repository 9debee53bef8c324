import { needsProgram } from '../../frame/needs-program.tsx';
import { registerCounterKeeper } from '../../live/counters/index.ts';
import { registerResetCounts } from '../../overlay/overlay-cards/index.ts';
import { registerPanel } from '../../sets/my-sets/index.ts';
import { SleepingGameServer } from './game-server.tsx';
import { order } from './order.ts';
import { SITE_COUNTERS } from './site-counters.ts';
import { WhyAsleep } from './why-asleep.tsx';

/** Of the things beside an open set. */
const FIRST_BESIDE = 'つなぐ物';

/** What an open set shows at the member site, where the program isn't at hand. */
export function startWithoutProgram(): void {
  registerPanel({ place: 'side', name: 'PC版アプリ', view: WhyAsleep }, FIRST_BESIDE);
  registerPanel({ place: 'side', name: 'Minecraftサーバー', view: needsProgram(SleepingGameServer) });
  registerCounterKeeper(SITE_COUNTERS);
  registerResetCounts(async (metric, areSamplesGone) => {
    const answer = await order('/api/web/live-metrics/reset', { kind: `rank-${metric}` });
    // Nothing is live, so the samples were all that there was.
    const isEmpty = areSamplesGone && answer.data.error === 'not connected';
    return isEmpty ? { ok: true, status: 200, data: {}, message: '' } : answer;
  });
}
