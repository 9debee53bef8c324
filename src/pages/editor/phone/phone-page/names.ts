import { cameraNames } from './camera.ts';
import { frameNames } from './frame.ts';
import { gameNames } from './games.ts';
import { guideNames } from './guide.ts';
import { homeNames } from './home.ts';
import { liveNames } from './live.ts';
import { speechNames } from './speech.tsx';

/** Everything that the site's phone page calls. These names are fixed: the site has them, too. */
export function nameForPhonePage(): void {
  Object.assign(window, {
    ...gameNames,
    ...guideNames,
    ...homeNames,
    ...liveNames,
    ...cameraNames,
    ...frameNames,
    ...speechNames,
  });
}
