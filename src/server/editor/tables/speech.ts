import type { Routes } from '../route.ts';

/** How the live is read aloud, on all of the streamer's devices. */
export const speechRoutes: Routes = {
  'GET /api/web/tts': { failed: { error: 'tts unreachable' } },
  'PUT /api/web/tts': { failed: { error: 'tts unreachable' } },
};
