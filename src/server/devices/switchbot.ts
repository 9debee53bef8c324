import type { Steps } from '../../rules/records.ts';

/** Switches and scenes of the streamer's SwitchBot account. */
export interface Switchbot {
  /** Settles after the last pass and never fails. `test`: the streamer tries the steps by hand. */
  runSwitchbotSteps(steps: Steps, times: number, intervalMs: number, options?: { test?: boolean }): Promise<void>;
}
