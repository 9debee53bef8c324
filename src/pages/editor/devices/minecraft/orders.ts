import { ask, reasonOf } from '../../saving/request.ts';
import { appAlert, appConfirm, pcToast } from '../../ui/index.ts';

/** A start first fetches what the set's game lacks, which may be a large world. */
const LIMIT_MS = 3_600_000;
const UNKNOWN = '不明なエラー';

/**
 * Answers whether the program has accepted the order; a refusal has been told by then, with `refusal` before its reason.
 * How it goes comes as news. `mayInsist`: with a live in the way, the streamer is asked whether to go on.
 */
export async function order(
  deed: 'start' | 'stop' | 'reset',
  setId: number,
  refusal: string,
  mayInsist = true,
): Promise<boolean> {
  const send = (force: boolean) => ask('POST', `/api/mc-server/${deed}`, { body: { setId, force }, limitMs: LIMIT_MS });
  let answer = await send(false);
  // Viewers are watching the world that would make way.
  if (mayInsist && answer.data.error === 'live-set-mismatch') {
    const isSure = await appConfirm(`${answer.message}\n\n続けますか？`, { okLabel: '続ける', danger: true });
    if (!isSure) return false;
    answer = await send(true);
  }
  if (!answer.ok) await appAlert(`${refusal}: ${reasonOf(answer, answer.status ? UNKNOWN : undefined)}`);
  return answer.ok;
}

/** Ends the game that runs and starts this set's, also during a live. */
export async function switchGame(setId: number): Promise<void> {
  const answer = await ask('POST', '/api/mc-server/start', { body: { setId, force: true }, limitMs: LIMIT_MS });
  if (answer.ok) pcToast('切り替えています（起動の進み具合はログ欄に出ます）');
  else if (!answer.status) await appAlert('切り替えできませんでした（通信エラー）');
  else await appAlert(`切り替えできませんでした: ${reasonOf(answer, UNKNOWN)}`);
}
