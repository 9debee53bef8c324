import { ask, reasonOf } from '../../saving/request.ts';
import { loadSets, setMarks, sets } from '../../sets/my-sets/index.ts';
import { appAlert, pcToast } from '../../ui/index.ts';
import { readStatus } from './live.ts';

let isSwitching = false;

/** Turns the live to another set. False when it goes on as it was. */
export async function switchLiveSetTo(setId: number): Promise<boolean> {
  if (isSwitching) return false;
  isSwitching = true;
  const answer = await ask<{ ok?: boolean; liveSetName?: string; message?: string }>('POST', '/api/live/live-set', {
    body: { setId },
  });
  await readStatus();
  isSwitching = false;
  // A lost answer may have been a success.
  if (answer.ok ? answer.data.ok : !answer.status && setMarks.value.connected === setId) {
    const name = (answer.ok && answer.data.liveSetName) || sets.value?.find(({ id }) => id === setId)?.name;
    // It tells which one is in use, also after the live.
    void loadSets();
    pcToast(`配信を「${name || 'このセット'}」に切り替えました`);
    return true;
  }
  if (!answer.status) await appAlert('切り替えできませんでした（通信エラー）');
  else await appAlert(`切り替えできませんでした: ${(answer.ok && answer.data.message) || reasonOf(answer, '不明')}`);
  return false;
}
