import type { SwitchbotDevice } from '../../../../rules/devices/device-records.ts';
import type { RealProject } from '../../../../rules/editor/real-projects.ts';
import { markedTab, setTopTab } from '../../frame/tabs.ts';
import { failureText, reasonOf } from '../../saving/request.ts';
import { creation } from '../../sets/games/index.ts';
import { makeSet, showMadeSet } from '../../sets/my-sets/index.ts';
import { pcToast } from '../../ui/index.ts';

/**
 * Makes a set whose gifts switch the plug, and opens it. Without one, the streamer chooses it rule by rule. Gives the
 * reason when it couldn't be made.
 */
export async function makeProjectSet(
  { id, name }: RealProject,
  plug: SwitchbotDevice | undefined,
  onMade: () => unknown,
): Promise<string> {
  if (creation.peek()) return '';
  const deviceId = plug?.deviceId ?? '';
  creation.value = { key: `real:${id}`, choice: id, isInWindow: true };
  const answer = await makeSet({
    key: `real ${id} ${deviceId}`,
    path: '/api/web/real/new-set',
    body: { project: id, deviceId, deviceType: plug?.deviceType ?? '' },
    isLike: ({ categoryName }) => categoryName === name,
  });
  creation.value = null;
  if (!answer.ok) return reasonOf(answer, failureText(answer, '作成に失敗しました'));
  onMade();
  if (answer.data.needsDevice > 0) pcToast('プラグを選んでいません。行ごとに「機器」を選んでください');
  // From beside a set that was opened elsewhere.
  if (markedTab.peek()?.name !== 'real') setTopTab('real');
  await showMadeSet(answer.data.id, answer.data.name, true);
  return '';
}
