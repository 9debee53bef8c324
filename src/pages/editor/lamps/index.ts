import { registerAccountBox } from '../account/index.ts';
import { KeysBox } from './keys-box.tsx';

/** What SwitchBot moves in the streamer's room. */
export { matchSbCatalog, readSwitchbot, sbDevices, sbProblem, sbScenes } from './switchbot.ts';

export function startLamps(): void {
  registerAccountBox({ name: 'SwitchBot', view: KeysBox });
}
