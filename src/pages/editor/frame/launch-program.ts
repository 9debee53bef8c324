import { boot } from '../boot.ts';
import { place } from './place.ts';

/** The member site can start the program on this computer, and sign the streamer in there. */
export const canLaunch = Boolean(boot.STUDIO_APP_LAUNCH) && !place.isGuest;

/** Behind a link the address, and the key in it, would be seen by a whole live as soon as the pointer lies on it. */
export function launchProgram(): void {
  if (boot.STUDIO_APP_LAUNCH) location.assign(boot.STUDIO_APP_LAUNCH);
}
