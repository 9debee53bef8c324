import type { Routes, SiteRoute } from '../route.ts';

const SENDING: SiteRoute = {
  failed: { error: 'messages unreachable', message: '送信に失敗しました。時間をおいてもう一度お試しください' },
};

/** What the streamer and the operators write to each other, and what the streamer lets them do. */
export const helpRoutes: Routes = {
  'GET /api/web/messages': { failed: { error: 'messages unreachable' } },
  'POST /api/web/messages': SENDING,
  'POST /api/web/messages/read': SENDING,
  'POST /api/web/messages/optout': SENDING,
  'POST /api/web/feedback': {
    ...SENDING,
    answer: ({ success, id }) => ({ success: success === true, id: id || 0 }),
  },

  'GET /api/web/storage': { failed: { error: 'storage unreachable' } },
  'GET /api/web/tembrook/consent': { failed: { error: 'consent unreachable' } },
  'POST /api/web/tembrook/consent': { failed: { error: 'consent unreachable', message: '保存できませんでした' } },
  'GET /api/web/tembrook/no-record': { failed: { error: 'no-record unreachable' } },
  'POST /api/web/tembrook/no-record': { failed: { error: 'no-record unreachable', message: '保存できませんでした' } },
};
