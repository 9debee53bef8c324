import { computed, effect } from '@preact/signals';
import type { McServerInfo } from '../../../../rules/devices/game-server.ts';
import { place } from '../../frame/place.ts';
import { onServerEvent } from '../../frame/server-events.ts';
import { ask } from '../../saving/request.ts';
import { isSetShown, setMarks, sets } from '../../sets/my-sets/index.ts';

const setsInSight = () => (isSetShown.value ? [] : (sets.value ?? []));

/**
 * Marks the sets whose Minecraft servers run or are about to, while the list is there to show it. `scope`: by whose ids
 * the sets go.
 */
export function markRunningGames(
  inSight: () => readonly { id: number }[] = setsInSight,
  scope = '?scope=remote',
): void {
  if (!place.inProgram) return;
  const listed = computed(() =>
    inSight()
      .map(({ id }) => id)
      .join(),
  );
  const read = () => {
    if (listed.value) void loadMcInfoForAllCards(listed.value.split(',').map(Number), scope);
  };
  effect(read);
  onServerEvent('mcStatus', read);
  onServerEvent('connect', read);
}

let newest = 0;

async function loadMcInfoForAllCards(ids: readonly number[], scope: string) {
  const mine = ++newest;
  const answer = await ask<readonly McServerInfo[]>('GET', `/api/mc-server/info${scope}`);
  if (mine !== newest || !answer.ok) return;
  const up = answer.data.filter(({ status }) => status === 'running' || status === 'starting');
  const running = new Set(up.map(({ setId }) => setId).filter((id) => ids.includes(id)));
  setMarks.value = { ...setMarks.peek(), running };
}
