import type { Site } from '../../site.ts';
import { mountOwnLive } from './own-live.ts';
import { mountEditorPages } from './pages.ts';
import { mountPreviews } from './previews.ts';
import { mountProgramLog } from './program-log.ts';
import { mountProgramOrders } from './program-orders.ts';
import { mountSignIn } from './visitor.ts';

/** The editor in any browser. It asks this site for what the program's editor asks the program. */
export function mountEditor(site: Site): void {
  const { open, app, realtime, data, token, multiplayer } = site;
  mountSignIn(site);
  mountEditorPages(open, data, token, multiplayer.games);
  mountPreviews(open, data);
  mountProgramLog(app, realtime);
  mountOwnLive(site);
  mountProgramOrders(site);

  app.get('/api/site-ping', (_request, response) => {
    response.json({ ok: true });
  });
}
