import type { Express, RequestHandler } from 'express';
import { errorText } from '../../common/error-text.ts';
import { metricOf } from '../../rules/overlay/overlay-payload.ts';
import { clamp, numberOr } from '../../rules/values.ts';
import { readPage } from '../lib/page.ts';
import type { Services } from '../services.ts';
import { overlayPageFile } from './overlay-page.ts';
import { WEB_TEST_RANK_MAX } from './rankings.ts';

/** The pages in the streaming software and what they ask for. It has no login: what is on stream anyway needs none. */
export function mountOverlays(
  app: Express,
  services: Pick<Services, 'account' | 'config' | 'db' | 'gate' | 'overlayData' | 'overlayPush' | 'rankings'>,
): void {
  const { requireAuth } = services.gate;

  app.get('/overlay', uncached, ({ query }, response) => {
    const { view, metric } = query;
    // My screen only frames the others.
    const data = view === 'my' ? {} : firstData(view, metric);
    response.type('html').send(readPage(services.config.PROGRAM_DIR, overlayPageFile(view), data));
  });

  /** With it the page is complete at once. Without it the page waits for the first push. */
  function firstData(view: unknown, metric: unknown): Record<string, unknown> {
    try {
      return {
        __OVERLAY_BOOT: services.overlayPush.buildLocalOverlayPayload(),
        ...(view === 'ranking' && { __RANK_SETTINGS: services.rankings.accountFlatRank(metricOf(metric)) }),
      };
    } catch (error) {
      console.error('[overlay-boot] 初期payload生成に失敗:', errorText(error));
      return {};
    }
  }

  app.get('/api/overlay/data', uncached, ({ query }, response) => {
    response.json(services.overlayData.buildOverlayData(numberOr(query.setId, null), numberOr(query.profileId, null)));
  });

  app.get('/api/overlay/ranking', uncached, ({ query }, response) => {
    const metric = metricOf(query.metric);
    const settings = services.rankings.accountFlatRank(metric);
    const limit = clamp(Math.trunc(numberOr(query.limit, 0)) || settings.rankCount, 1, WEB_TEST_RANK_MAX);
    response.json({
      setId: services.overlayData.resolveOverlaySetId(numberOr(query.setId, null)),
      settings,
      viewerStats: services.rankings.shownViewers(metric, limit),
    });
  });

  app.post('/api/overlay/ranking/reset', requireAuth, (request, response) => {
    services.db.zeroViewerMetric(metricOf(request.body?.metric));
    services.overlayPush.relayNotify();
    response.json({ success: true });
  });

  app.get('/api/overlay/my-screens', requireAuth, uncached, (_request, response) => {
    const { myScreens, myScreenActive } = services.db.getAccountOverlaySettings(services.account.LOCAL_STREAMER_ID);
    response.json({ myScreens, myScreenActive });
  });
}

/** Browser sources keep what they may, for days. */
export const uncached: RequestHandler = (_request, response, next) => {
  response.set('Cache-Control', 'no-store, no-cache, must-revalidate');
  next();
};
