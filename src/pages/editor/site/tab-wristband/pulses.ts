import type { Step } from '../../../../rules/records.ts';
import { clamp, numberOr } from '../../../../rules/values.ts';
import type { PavlokCore, Stimulus } from '../../../libraries/pavlok/core.ts';

/** What a rule that runs at the member site gives the wristband. */
export interface PulseRequest {
  id: string;
  plan: {
    times?: number;
    /** Before the first pass, and between two. */
    delayMs?: number;
    intervalMs?: number;
    steps: readonly Step[];
  };
}

export type PulseAnswer = Readonly<{ ok: boolean; error?: string }>;

export interface Pulses {
  /** Never fails. What comes again while it runs is answered with the run that is under way. */
  run(request: PulseRequest): Promise<PulseAnswer>;
  /** It is answered at once, and nothing of it is felt any more. */
  cancel(id: string): void;
  cancelAll(): void;
}

const NOT_DONE: PulseAnswer = { ok: false };

interface Tools {
  wristband: Pick<PavlokCore, 'send' | 'cancel'>;
  /** Wristband and site are there. */
  isReady(): boolean;
  wait(ms: number): Promise<void>;
}

export function createPulses({ wristband, isReady, wait }: Tools): Pulses {
  const runs = new Map<string, { answer: Promise<PulseAnswer>; end(answer: PulseAnswer): void }>();

  async function play({ id, plan }: PulseRequest, isWanted: () => boolean): Promise<PulseAnswer> {
    const { times, delayMs = 0, intervalMs = 0, steps } = plan;
    const passes = Math.max(1, Math.trunc(numberOr(times, 1)));
    if (delayMs > 0) await wait(delayMs);
    for (let pass = 1; pass <= passes; pass++) {
      for (const { type, sec, stimulus, value } of steps) {
        if (!isWanted()) return NOT_DONE;
        if (type === 'wait') await wait(clamp(numberOr(sec, 1) || 1, 0.1, 3600) * 1000);
        if (type !== 'pavlok') continue;
        const felt = await wristband.send(stimulus as Stimulus, Number(value), id);
        if (!felt.ok) return felt;
      }
      if (!isWanted()) return NOT_DONE;
      if (pass < passes && intervalMs > 0) await wait(intervalMs);
    }
    return { ok: true };
  }

  const pulses: Pulses = {
    run(request) {
      const { id } = request;
      const underWay = runs.get(id);
      if (underWay) return underWay.answer;
      if (!isReady()) return Promise.resolve(NOT_DONE);
      let settle = (_how: PulseAnswer) => {};
      const answer = new Promise<PulseAnswer>((resolve) => {
        settle = resolve;
      });
      const isUnderWay = () => runs.get(id)?.answer === answer;
      const end = (how: PulseAnswer) => {
        if (isUnderWay()) runs.delete(id);
        settle(how);
      };
      runs.set(id, { answer, end });
      play(request, () => isUnderWay() && isReady()).then(end, () => end(NOT_DONE));
      return answer;
    },
    cancel(id) {
      wristband.cancel(id);
      runs.get(id)?.end(NOT_DONE);
    },
    cancelAll() {
      for (const id of runs.keys()) pulses.cancel(id);
    },
  };
  return pulses;
}
