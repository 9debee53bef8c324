import type { WebAction } from '../../../rules/editor-records.ts';
import { webOiActions } from '../../../rules/overlay/overlay-payload.ts';
import type { Services } from '../../services.ts';
import type { Routes } from '../route.ts';

/** The rules of the open set. */
export function ruleRoutes({ config, db }: Pick<Services, 'config' | 'db'>): Routes {
  return {
    'GET /api/web/actions': {
      set: 'told',
      failed: { actions: [], error: 'actions unreachable' },
      local({ setId }) {
        const actions: WebAction[] =
          setId === null ? [] : webOiActions(db.getActionsForSet(setId), config.MEMBER_SITE_URL);
        return { actions };
      },
    },
  };
}
