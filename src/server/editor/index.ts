import type { Express } from 'express';
import { mountRoutes } from './mount-routes.ts';
import { createOpenSets } from './open-sets.ts';
import { stateRoutes } from './page-state.ts';
import { setRoutes } from './sets.ts';

/** What the editor's page asks of this program. It asks nobody else. */
export function mountEditor(
  app: Express,
  services: Parameters<typeof mountRoutes>[1] & Parameters<typeof createOpenSets>[0] & Parameters<typeof setRoutes>[0],
): void {
  const openSets = createOpenSets(services);
  mountRoutes(app, services, openSets, { ...stateRoutes(openSets), ...setRoutes(services, openSets) });
}
