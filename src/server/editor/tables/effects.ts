import type { Routes } from '../route.ts';

/** Screen effects, which belong to the account and are the member site's. Which of them a gift fires is decided here. */
export const effectRoutes: Routes = {
  'GET /api/web/effects': {},
  'POST /api/web/effects': { pull: 'effect-save' },
  'POST /api/web/effects/reorder': { pull: 'effect-reorder' },
  'POST /api/web/effects/clear': {},
  'PUT /api/web/effects/:id': { pull: 'effect-save' },
  'DELETE /api/web/effects/:id': { pull: 'effect-delete' },
  'POST /api/web/effects/:id/test': {},
};
