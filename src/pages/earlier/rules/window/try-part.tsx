import { signal } from '@preact/signals';
import { sendCommand } from '../../../editor/frame/server-events.ts';
import type { ReadyPart } from '../../../editor/rules/ready-parts/parts.ts';
import { Button } from '../../../editor/ui/index.ts';
import { streamerData } from '../../page/streamer-data.ts';

/** Time to turn to the game, where the effect is to be seen. */
const SECONDS = 3;

interface Waiting {
  secondsLeft: number;
  timer: ReturnType<typeof setInterval>;
}

/** Runs go on when the gallery is closed. By the part's id. */
const waiting = signal<ReadonlyMap<string, Waiting>>(new Map());

/** Runs a part once, without a rule. A second press calls it off. */
export function TryPart({ part, id }: { part: ReadyPart; id: string }) {
  const run = waiting.value.get(id);
  return (
    <Button dense icon={run ? 'clock' : 'play'} pressed={run && true} onPress={() => toggleRun(id, part)}>
      {run ? `${run.secondsLeft}s` : '実行'}
    </Button>
  );
}

function toggleRun(id: string, { device, commands, steps }: ReadyPart) {
  const run = waiting.peek().get(id);
  if (run) {
    end(id, run);
    return;
  }
  const timer = setInterval(() => {
    const now = waiting.peek().get(id);
    if (!now) return;
    if (now.secondsLeft > 1) {
      note(id, { ...now, secondsLeft: now.secondsLeft - 1 });
      return;
    }
    end(id, now);
    sendCommand('galleryExecute', { username: streamerData.value?.username, device, commands, steps });
  }, 1000);
  note(id, { secondsLeft: SECONDS, timer });
}

function note(id: string, run: Waiting) {
  waiting.value = new Map([...waiting.peek(), [id, run]]);
}

function end(id: string, { timer }: Waiting) {
  clearInterval(timer);
  waiting.value = new Map([...waiting.peek()].filter(([other]) => other !== id));
}
