import { computed } from '@preact/signals';
import type { SwitchbotDevice } from '../../../../rules/devices/device-records.ts';
import { switchbotRoutes } from '../../boot.ts';
import { askSwitchbotDevices } from '../../devices/lamps/index.ts';
import { beginByItself } from '../../saving/line.ts';
import { type Failure, onWrite } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';

/** What of the streamer's room can be switched. */
export interface Machines {
  all: readonly SwitchbotDevice[];
  /** Why nobody can say. Empty when all is well. */
  problem: string;
}

const FRESH_MS = 60_000;

const store = createStore<readonly SwitchbotDevice[]>(async () => {
  const answer = await askSwitchbotDevices();
  return answer.ok ? answer : { ...answer, message: problemOf(answer) };
});

/** Null until they were read for the first time. */
export const machines = computed((): Machines | null => {
  const state = store.state.value;
  if (state.is === 'failed') return { all: [], problem: state.message };
  return store.value.value && { all: store.value.value, problem: '' };
});

function problemOf({ status, message, data }: Failure): string {
  if (data.error === 'no_token') return 'SwitchBot をまだつないでいません。';
  if (status === 0) return 'SwitchBot の機械を読めませんでした（通信エラー）。';
  return message || 'SwitchBot の機械を読めませんでした。';
}

export function isPlug({ deviceType }: Pick<SwitchbotDevice, 'deviceType'>): boolean {
  return /plug/i.test(deviceType);
}

let reading: Promise<unknown> | null = null;
let readAt = Number.NEGATIVE_INFINITY;

/** What was known stays in view meanwhile. */
export async function readMachines(): Promise<void> {
  const read = beginByItself(() => store.read());
  reading = read;
  await read;
  if (reading !== read) return;
  reading = null;
  readAt = performance.now();
}

/** For whoever looks at them for longer: the streamer may be setting them up. */
export function keepMachinesFresh(): void {
  if (!reading && performance.now() - readAt >= FRESH_MS) void readMachines();
}

/** What was asked with the former keys no longer counts. */
export function followKeys(): void {
  onWrite((path) => {
    if (path.startsWith(`${switchbotRoutes()}/config`)) void readMachines();
  });
}
