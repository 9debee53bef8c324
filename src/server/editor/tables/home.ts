import type { Routes } from '../route.ts';

/** The vote on what is built next. A refusal may bring the candidates of the vote that has begun meanwhile. */
export const homeRoutes: Routes = {
  'GET /api/web/request-vote': {},
  'POST /api/web/request-vote': {},
};
