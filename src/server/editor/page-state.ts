import type { OpenSets } from './open-sets.ts';
import type { Routes } from './route.ts';

/** What the page asks about the program itself. */
export function stateRoutes(openSets: OpenSets): Routes {
  return {
    'GET /api/web/active-set': () => ({ setId: openSets.activeSet() }),
  };
}
