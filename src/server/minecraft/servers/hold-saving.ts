import { sleep } from '../../lib/sleep.ts';
import type { Services } from '../../services.ts';

/** While a large world is being saved, the game answers nobody, for longer than the console waits. */
const TRIES = 6;
const PAUSE_MS = 1000;

const UNSAVED =
  'ゲームがワールドを保存しているため、インポートできませんでした。サーバーを停止してから、もう一度お試しください';

/** The running game writes its whole world to the disk, and nothing more for as long as `copy` takes. */
export async function holdSaving(rcon: Services['rcon'], copy: () => Promise<void>): Promise<void> {
  async function obeys(command: string): Promise<boolean> {
    for (let triesLeft = TRIES; triesLeft > 0; triesLeft--) {
      const { lines } = await rcon.readRconLines([command]);
      if (lines[0]?.failed === false) return true;
      await sleep(PAUSE_MS);
    }
    return false;
  }

  let isStillThere = false;
  try {
    if (!(await obeys('save-off')) || !(await obeys('save-all flush'))) throw new Error(UNSAVED);
    await copy();
  } finally {
    isStillThere = await obeys('save-on');
  }
  // A game that ends writes its world once more.
  if (!isStillThere) throw new Error(UNSAVED);
}
