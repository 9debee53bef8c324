import { registerPanel } from '../../sets/my-sets/index.ts';
import { loadRoblox } from './roblox.ts';
import { RobloxPanel } from './roblox-panel.tsx';

/** Games of Roblox that rules reach, and the streamer's player there. */
export { openRobloxGame, RBX, unlinkRoblox } from './roblox.ts';

export function startRoblox(): void {
  void loadRoblox();
  registerPanel({ place: 'side', name: 'Roblox', view: RobloxPanel });
}
