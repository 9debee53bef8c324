import { computed, effect } from '@preact/signals';
import { place } from '../frame/place.ts';
import { onServerEvent } from '../frame/server-events.ts';
import { ask } from '../saving/request.ts';
import { isSetShown, setMarks, sets } from '../sets/index.ts';

/** Marks the sets whose Minecraft servers run or are about to, while the list is there to show it. */
export function markRunningGames(): void {
  if (!place.inProgram) return;
  const listed = computed(() => (isSetShown.value ? '' : (sets.value ?? []).map(({ id }) => id).join()));
  effect(() => {
    if (listed.value) void loadMcInfoForAllCards();
  });
  const readAnew = () => listed.value && loadMcInfoForAllCards();
  onServerEvent('mcStatus', readAnew);
  onServerEvent('connect', readAnew);
}

let newest = 0;

async function loadMcInfoForAllCards() {
  const mine = ++newest;
  const ids = (sets.peek() ?? []).map(({ id }) => id);
  const isUp = async (id: number) => {
    const answer = await ask<{ status: string }>('GET', `/api/mc-server/info?scope=remote&setId=${id}`);
    if (!answer.ok) return setMarks.peek().running.has(id);
    return answer.data.status === 'running' || answer.data.status === 'starting';
  };
  const areUp = await Promise.all(ids.map(isUp));
  if (mine === newest) setMarks.value = { ...setMarks.peek(), running: new Set(ids.filter((_, at) => areUp[at])) };
}
