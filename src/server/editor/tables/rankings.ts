import type { Routes } from '../route.ts';

/** The looks of the rankings, which all sets share. */
export const rankingRoutes: Routes = {
  'GET /api/web/account-rankings': { failed: { error: 'account-rankings unreachable' } },
  'PUT /api/web/account-rankings': { pull: 'rankings-write' },
};
