import type { Routes } from '../route.ts';

/**
 * Screen effects, which belong to the account and are the member site's. It announces each change itself, and with the
 * pull that follows the next gift fires by it.
 */
export const effectRoutes: Routes = {
  'GET /api/web/effects': {},
  'POST /api/web/effects': {},
  'POST /api/web/effects/reorder': {},
  'POST /api/web/effects/clear': {},
  'PUT /api/web/effects/:id': {},
  'DELETE /api/web/effects/:id': {},
  'POST /api/web/effects/:id/test': {},
};
