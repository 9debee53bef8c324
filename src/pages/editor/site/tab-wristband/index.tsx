import type { Bluetooth } from '../../../libraries/pavlok/core.ts';
import { boot } from '../../boot.ts';
import { registerPanel } from '../../sets/my-sets/index.ts';
import { createTabWristband } from './tab-wristband.ts';
import { TabWristbandPanel } from './tab-wristband-panel.tsx';

/** At the member site there is no program that could hold the line to the wristband: the browser's tab does. */
export function startTabWristband(): void {
  if (!boot.STUDIO_PAVLOK) return;
  const { bluetooth } = navigator as Navigator & { bluetooth?: Bluetooth };
  const tab = createTabWristband(bluetooth);
  const hasBluetooth = bluetooth !== undefined;
  const view = () => <TabWristbandPanel tab={tab} hasBluetooth={hasBluetooth} />;
  registerPanel({ place: 'side', name: 'Pavlok', view }, 'PC ゲーム');
}
