import { computed, effect } from '@preact/signals';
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
  scope = 'scope=remote&',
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
  const isUp = async (id: number) => {
    const answer = await ask<{ status: string }>('GET', `/api/mc-server/info?${scope}setId=${id}`);
    if (!answer.ok) return setMarks.peek().running.has(id);
    return answer.data.status === 'running' || answer.data.status === 'starting';
  };
  const areUp = await Promise.all(ids.map(isUp));
  if (mine === newest) setMarks.value = { ...setMarks.peek(), running: new Set(ids.filter((_, at) => areUp[at])) };
}
