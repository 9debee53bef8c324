import type { Steps } from '../../rules/records.ts';

/** The streamer's wristband. */
export interface Pavlok {
  /** Settles after the last pass, or once the wristband has failed, and never fails itself. */
  runPavlokSteps(steps: Steps, times: number, intervalMs: number, username: string): Promise<void>;
}
