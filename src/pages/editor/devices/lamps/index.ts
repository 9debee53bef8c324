import { openAccountBox, registerAccountBox } from '../../account/index.ts';
import { BOX, KeysBox } from './keys-box.tsx';

/** What SwitchBot moves in the streamer's room. */
export { askSwitchbotDevices, matchSbCatalog, readSwitchbot, sbDevices, sbProblem, sbScenes } from './switchbot.ts';

/** Where the keys are typed. */
export const openSwitchbotKeys = () => openAccountBox(BOX);

export function startLamps(): void {
  registerAccountBox({ name: 'SwitchBot', view: KeysBox });
}
