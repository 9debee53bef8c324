import type { Site } from '../../site.ts';
import { mountEngineReleases } from '../../voicevox/release.ts';
import { mountHelp, mountStorageAndConsent } from './help.ts';
import { mountGuide, mountVotes } from './home.ts';
import { mountProfile } from './profile.ts';
import { mountSignInPage } from './sign-in-page.ts';
import { mountSwitchbot } from './switchbot.ts';

/** What the site knows of the streamer, and what its operators have to say. */
export function mountAccount({ open, app, data, token, chat, switchbot, files }: Site): void {
  mountSignInPage(open, token);
  mountProfile(app, data);
  mountEngineReleases(open);
  mountSwitchbot(app, data, switchbot);

  mountGuide(open);
  mountVotes(app, data);
  mountHelp(app, data, chat);
  mountStorageAndConsent(app, data, files);

  app.post('/api/web/timezone', (_request, response) => {
    response.json({ success: true });
  });
  app.post('/api/web/ui-lang', (_request, response) => {
    response.json({ success: true });
  });
  app.get('/api/gift-region', ({ query: { timeZone } }, response) => {
    response.json({ region: timeZone === 'Asia/Tokyo' ? 'JP' : 'US' });
  });
  app.post('/api/sub-link', (_request, response) => {
    // The program takes only a safe address, which no stand-in has.
    response.json({ url: 'https://practice.example/live-monitor' });
  });
}
