import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { StreamerData } from '../../../rules/editor/streamer-data.ts';
import type { ActionSet } from '../../../rules/records.ts';
import { onServerEvent } from '../../editor/frame/server-events.ts';
import { ask } from '../../editor/saving/request.ts';
import { flushSaves } from '../../editor/saving/save-gate.ts';

/**
 * All that the server knows of the streamer. It sends everything anew after each change, whoever made it. The page changes
 * nothing of it by itself, but for a set's name.
 */
const pushed = signal<StreamerData | null>(null);
export const streamerData: ReadonlySignal<StreamerData | null> = pushed;

const openId = signal<number | null>(null);
/** The set that is open, as the server has it now. */
export const currentSet: ReadonlySignal<ActionSet | null> = computed(
  () => pushed.value?.sets.find(({ id }) => id === openId.value) ?? null,
);

/** It was just made here, and no push has brought it yet. */
let pendingId: number | null = null;

export function followStreamer(): void {
  onServerEvent('streamerUpdate', (data: StreamerData) => {
    // What the editor's pieces send names the account.
    Object.assign(globalThis, { __WE_USERNAME: data.username });
    pushed.value = data;
    const made = pendingId;
    pendingId = null;
    if (made !== null && hasSet(made)) goToSet(made);
    else if (openId.value !== null && !currentSet.value) void goBack();
  });
}

/** Until the server has it, or has refused it. */
export function showNewName(id: number, name: string): void {
  const { value: data } = pushed;
  if (data) pushed.value = { ...data, sets: data.sets.map((set) => (set.id === id ? { ...set, name } : set)) };
}

/** The overlays show the set that is open, as long as no live says which. */
export function goToSet(id: number): void {
  if (openId.value !== null && openId.value !== id) void flushSaves();
  openId.value = id;
  void ask('POST', '/api/overlay/active-set', { body: { setId: id } });
}

/** Opens it as soon as it is there. */
export function goToNewSet(id: number): void {
  if (hasSet(id)) goToSet(id);
  else pendingId = id;
}

/** Nothing that waits to be saved may land in the next set. */
export async function goBack(): Promise<void> {
  openId.value = null;
  await flushSaves();
}

function hasSet(id: number): boolean {
  return pushed.value?.sets.some((set) => set.id === id) ?? false;
}
