import type { Site } from '../../site.ts';
import { mountCaptchaPage, mountCaptchas } from './captcha.ts';
import { mountCardPages, mountCards } from './cards.ts';
import { mountDraws } from './draws.ts';
import { mountEffectFiles, mountEffects } from './effects.ts';
import { mountLooks } from './looks.ts';
import { mountMyScreen, mountMyScreenPage } from './my-screen.ts';
import { mountOverlayPages } from './overlay-pages.ts';

/** What viewers see on stream, and how the streamer wants it to look. */
export function mountOverlays(site: Site): void {
  const { open, app, realtime, data, files } = site;
  mountOverlayPages(site);
  mountLooks(app, data);

  mountCardPages(open, data);
  mountCards(app, realtime, data);
  mountDraws(realtime, data);

  mountMyScreenPage(open, data);
  mountMyScreen(app, realtime, data);

  mountCaptchaPage(open);
  // Before the effects: a test of one may pose a puzzle too.
  mountCaptchas(app, realtime, data);
  mountEffectFiles(open, files('videos'));
  mountEffects(app, realtime, data, files('videos'));
}
