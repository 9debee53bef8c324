import { onServerEvent } from '../../frame/server-events.ts';
import { playSound } from './player.ts';

/** The sound of a rule that runs. */
interface RuleSound {
  /** An address; `file` is one of this program's own. */
  url: string | null;
  file: string | null;
  /** 0 to 100. */
  volume: number;
}

/** Sounds for one gift after another overlap, as the gifts do. */
export function followRuleSounds(): void {
  onServerEvent<RuleSound>('playAudio', ({ url, file, volume }) => {
    const address = url || file;
    if (address) playSound(address, volume);
  });
}
