/*
 * Adds one more set to a store that may already hold some, and gives it five gift rules for a
 * lamp, a wristband and two PC games. It relies on the flags that firstEvening has saved.
 */
import { toGame } from '../games/send-games.ts';
import { daysAgo } from './days.ts';
import { command, rulesOf, saveSlots, wait } from './first-evening.ts';
import type { StreamerData } from './streamer-data.ts';

const [HELP, PRANK, EVENT] = [1, 2, 3];

/** Gifts that reach out of the stream: into the practice room, to the wristband and into PC games. */
export function roomEvening(data: StreamerData): void {
  // With the two sets of the first evening in the store this is 3, and the rules below get the ids
  // 301 to 305.
  const set = data.newId('sets');
  const name = '部屋もゲームもギフトしだい';
  data.save('sets', { id: set, name, mode: 'real', updated_at: daysAgo(2, '19:00:00'), active_overlay_slot: 0 });
  saveSlots(data, set, {});
  const rules = rulesOf(data, set);
  // A command step that is sent to the lamp instead of the game. Without a parameter, as for
  // turnOn, that field is undefined and drops out of the JSON.
  const lamp = (order: string, parameter?: string) => ({
    ...command(order),
    target: 'switchbot',
    deviceId: 'E8A1',
    deviceType: 'Color Bulb',
    parameter,
  });
  rules.gift('Rose', '部屋が暗くなる', PRANK, [lamp('setBrightness', '10'), wait(4), lamp('setBrightness', '80')]);
  rules.gift('Finger Heart', '腕輪がふるえる', HELP, [{ type: 'pavlok', stimulus: 'vibe', value: 40 }]);
  rules.gift('Doughnut', 'Quakefold で地震', PRANK, [toGame('quakefold', 'tremor')]);
  rules.gift('Perfume', 'Selvedge の糸が切れる', PRANK, [toGame('selvedge', 'thread')]);
  rules.gift('Galaxy', '停電とビリビリ', EVENT, [
    { type: 'scene', target: 'switchbot', sceneId: 'S1', sceneName: '停電' },
    { type: 'pavlok', stimulus: 'zap', value: 20 },
    wait(3),
    lamp('turnOn'),
  ]);
}
