import { registerAccountBox } from '../../account/index.ts';
import { boot } from '../../boot.ts';
import { place } from '../../frame/place.ts';
import { registerPanel } from '../../sets/my-sets/index.ts';
import { RegistrationBox } from './registration-box.tsx';
import { followWristband } from './wristband.ts';
import { WristbandPanel } from './wristband-panel.tsx';

export { inJapanese, isLinked, type Wristband } from './wristband.ts';
export { WristbandBox } from './wristband-box.tsx';

/** The wristband that rules reach. At the member site a browser's tab has the line to it, and a panel of its own. */
export function startWristband(): void {
  if (!boot.STUDIO_PAVLOK || !place.inProgram) return;
  followWristband();
  registerPanel({ place: 'side', name: 'Pavlok', view: WristbandPanel });
  registerAccountBox({ name: 'Pavlok', view: RegistrationBox });
}
