import type { Express } from 'express';
import { httpError } from '../../lib/http-error.ts';
import type { Services } from '../../services.ts';

/** Sets as texts, for pages other than the editor's. */
export function mountShareCodes(app: Express, services: Pick<Services, 'gate' | 'shareCodes'>): void {
  const { requireAuth } = services.gate;

  app.get('/api/sets/:id/export-code', requireAuth, ({ params }, response) => {
    const setId = Number.parseInt(String(params.id), 10);
    if (!setId) throw httpError(400, '不正なセットIDです');
    response.json(services.shareCodes.buildShareCode(setId));
  });

  app.post('/api/sets/import-code', requireAuth, ({ body }, response) => {
    const { setId, name, actionCount, switchbotNeedsSetup, willDownloadAssets } = services.shareCodes.importCode(
      body?.code,
    );
    response.json({
      success: true,
      setId,
      name,
      importedActions: actionCount,
      droppedImages: 0,
      switchbotNeedsSetup,
      willDownloadAssets,
    });
  });

  /** Stores nothing. */
  app.post('/api/share-code/parse', requireAuth, ({ body }, response) => {
    response.json({ actions: services.shareCodes.parseShareCode(body?.code).actions });
  });
}
