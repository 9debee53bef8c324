import type { Express, Request } from 'express';
import { askWeb } from '../../common/ask-web.ts';
import { metricOf, webOiActions } from '../../rules/overlay/overlay-payload.ts';
import { readPage } from '../lib/page.ts';
import { passFile } from '../lib/pass-file.ts';
import { hasPlainPath } from '../lib/site-path.ts';
import type { Services } from '../services.ts';
import type { OpenSets } from './open-sets.ts';
import type { Slots } from './slots.ts';

/** Streaming software is to show nothing. The editor knows this page by its title, and says that there is none. */
const NOTHING = '<!doctype html><title>-</title>';
const FILE_LIMIT_MS = 15_000;

/**
 * The overlays as the editor frames them, at "/o/" and any word: those of the set that the page names, else of the one that
 * was opened last, in the look of a slot. What only the member site can draw comes from there.
 */
export function mountPreviews(
  app: Express,
  services: Pick<Services, 'config' | 'gate' | 'overlayData' | 'rankings' | 'relay' | 'siteReads'>,
  openSets: OpenSets,
  slots: Slots,
): void {
  const { config } = services;
  const own = (file: string, globals: object) =>
    readPage(config.PROGRAM_DIR, file, { ...globals }).replace('</head>', (end) => words(config.AUTH_UI_LANG) + end);

  app.get('/o/:token', services.gate.requireAuth, async (request, response) => {
    const { set } = request.query;
    const isGone = set !== undefined && openSets.findSet(set) === null;
    response
      .status(isGone ? 404 : 200)
      .set('Cache-Control', 'no-store')
      .type('html')
      .send(isGone ? NOTHING : await pageFor(request));
  });

  // What the site's own are made of. It is the same for everybody, and nobody's token goes along.
  app.get('/overlays/*file', async (request, response) => {
    if (!hasPlainPath(request)) response.status(404).end();
    else {
      await passFile(services, response, config.MEMBER_SITE_URL + request.originalUrl, {
        timeLimitMs: FILE_LIMIT_MS,
        kept: ['cache-control', 'etag'],
      });
    }
  });

  function pageFor({ query, url }: Request): string | Promise<string> {
    switch (query.view) {
      case undefined:
        return own('overlay-gift-list.html', openSet(query));
      case 'smart-bar':
        return own('overlay-smart-bar.html', openSet(query));
      case 'ranking':
        return own('overlay-ranking.html', {
          __RANK_SETTINGS: services.rankings.accountFlatRank(metricOf(query.metric)),
        });
      case 'my':
        return own('overlay-my-screen.html', {});
      default: {
        const { viewUrl } = services.relay.getStatus();
        const { search } = new URL(url, 'http://localhost');
        if (!viewUrl) return NOTHING;
        return services.siteReads.read((signal) => askWeb(viewUrl + search, { signal })).catch(() => NOTHING);
      }
    }
  }

  function openSet({ set, slot }: Request['query']) {
    const { overlayData } = services;
    const setId = set === undefined ? overlayData.getActiveSetId() : openSets.findSet(set);
    const data = overlayData.buildOverlayData(setId, setId && slots.findProfile(setId, slot)?.id);
    return {
      __OVERLAY_NO_AUTOPOLL: true,
      __OVERLAY_BOOT: { ...data, actions: webOiActions(data.actions, config.MEMBER_SITE_URL) },
    };
  }
}

/** In the editor the overlays speak its language. On stream the member site sends them, and sees to that itself. */
function words(lang: string): string {
  if (!/^[a-z]{2}$/.test(lang) || lang === 'ja') return '';
  const tables = [...new Set(['en', lang])].map((code) => `<script src="/i18n/${code}-screen.js"></script>`);
  return `<script>window.__QVR_I18N_SYNC = true; window.__QVR_FORCE_LANG = "${lang}";</script><script src="/i18n.js"></script>${tables.join('')}`;
}
