import { askSite } from '../../lib/ask-site.ts';
import { errorText } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';
import type { Routes } from '../route.ts';

/** What viewers' tries look like before the live: on the rankings here, and on the site's overlays. */
const SITE_KINDS = ['gift', 'comment', 'subscribe'];

/** The looks of the rankings, which all sets share, and test sends. */
export function rankingRoutes(services: Pick<Services, 'config' | 'connections' | 'log' | 'rankings'>): Routes {
  return {
    'GET /api/web/account-rankings': { failed: { error: 'account-rankings unreachable' } },
    'PUT /api/web/account-rankings': { pull: 'rankings-write' },

    'POST /api/web/test-send': ({ body }) => {
      const { kind = 'gift', target = 'ranking', reset, peek } = body;
      if (target === 'ranking') {
        services.rankings.webEditorTestSendPreview(kind, { reset: Boolean(reset), peek: Boolean(peek) });
      }
      if (SITE_KINDS.includes(String(kind)) && !reset && !peek) {
        askSite(services.config, '/api/web/test-send', { ...body, giftOnly: true }).catch((error) =>
          services.log.warn('web-relay', `テスト送信の中継に失敗: ${errorText(error)}`),
        );
      }
      return { success: true, rankedBy: services.connections.anyLiveConnection() ? 'live' : 'app' };
    },
  };
}
