import type { Routes } from '../route.ts';

/** The overlays that the member site draws, and which of them the streamer likes best. */
export const overlayCardRoutes: Routes = {
  'GET /api/web/overlays/:id': { failed: { error: 'unknown overlay' } },
  'PUT /api/web/overlays/:id': { failed: { error: 'save failed' } },
  'POST /api/web/overlays/:id/command': { failed: { error: 'command failed' } },
  'GET /api/web/editor-prefs': {},
  'PUT /api/web/editor-prefs': {},
};
