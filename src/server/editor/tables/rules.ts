import { webOiActions } from '../../../rules/overlay/overlay-payload.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { webActionOf } from '../../../rules/web-action.ts';
import type { Services } from '../../services.ts';
import type { Routes } from '../route.ts';

/** The rules of the open set. */
export function ruleRoutes({ config, db }: Pick<Services, 'config' | 'db'>): Routes {
  return {
    'GET /api/web/actions': {
      set: 'told',
      failed: { actions: [], error: 'actions unreachable' },
      answer: (said) => ({ ...said, actions: asList(said.actions).map(asRecord).map(webActionOf) }),
      local({ setId }) {
        const rules = setId === null ? [] : webOiActions(db.getActionsForSet(setId), config.MEMBER_SITE_URL);
        return { actions: rules.map(webActionOf) };
      },
    },
  };
}
