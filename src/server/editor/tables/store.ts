import type { Routes } from '../route.ts';

/** The check looks through the whole work. A late answer must not count as a failure: the work would be cancelled. */
const CHECK_LIMIT_MS = 300_000;

/** The creators' store. Works, money and reviews are the member site's alone. */
export const storeRoutes: Routes = {
  // The site words kinds and states.
  'GET /api/web/store/list': { inLanguage: true },
  'GET /api/web/store/mine': { inLanguage: true },
  'GET /api/web/store/owned': {},
  'GET /api/web/store/use/:id': {},
  'POST /api/web/store/acquire/:id': {},
  /** For what is paid each month. */
  'POST /api/web/store/cancel/:id': {},
  'POST /api/web/store/resume/:id': {},

  'PUT /api/web/store/shop/profile': {},
  'PUT /api/web/store/shop/logo': { upload: true },
  'POST /api/web/store/agree': {},
  'POST /api/web/store/payee': {},
  'POST /api/web/store/payout': {},
  'PUT /api/web/store/works/:id/price': {},
  'POST /api/web/store/works/:id/off': {},
  'POST /api/web/store/works/:id/on': {},
  'POST /api/web/store/works/:id/remove': {},

  'POST /api/web/store/upload/start': {},
  'PUT /api/web/store/upload/:id/thumb': { upload: true },
  'PUT /api/web/store/upload/:id/photo/:n': { upload: true },
  /** In pieces, each with the offset at which it begins. */
  'PUT /api/web/store/upload/:id/zip': { upload: true },
  'PUT /api/web/store/upload/:id/video': { upload: true },
  'POST /api/web/store/upload/:id/finish': { timeLimitMs: CHECK_LIMIT_MS },
  'POST /api/web/store/upload/:id/cancel': {},

  'GET /api/web/store/thumb/:id': { file: true },
  'GET /api/web/store/logo/:member': { file: true },
};
