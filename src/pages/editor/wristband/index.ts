import { registerAccountBox } from '../account/index.ts';
import { boot } from '../boot.ts';
import { place } from '../frame/place.ts';
import { registerPanel } from '../sets/index.ts';
import { RegistrationBox } from './registration-box.tsx';
import { followWristband } from './wristband.ts';
import { WristbandPanel } from './wristband-panel.tsx';

/** The wristband that rules reach. */
export function startWristband(): void {
  if (!boot.STUDIO_PAVLOK || !place.inProgram) return;
  followWristband();
  registerPanel({ place: 'side', name: 'Pavlok', view: WristbandPanel });
  registerAccountBox({ name: 'Pavlok', view: RegistrationBox });
}
