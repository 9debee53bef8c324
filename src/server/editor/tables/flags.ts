import type { WebFlag } from '../../../rules/editor/rules.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { numberOr } from '../../../rules/values.ts';
import type { Services } from '../../services.ts';
import { type Asked, Refusal, type Routes } from '../route.ts';

const DONE = { success: true };

/** The streamer's categories of rules. */
export function flagRoutes({ db }: Pick<Services, 'db'>): Routes {
  function flagOf({ params }: Asked): number {
    const flag = db.getFlagById(numberOr(params.id, 0));
    if (!flag) throw new Refusal(404, { error: 'not found' });
    return flag.id;
  }

  return {
    'GET /api/web/flags': {
      failed: { flags: [], error: 'flags unreachable' },
      local: () => ({ flags: db.getFlags().map(({ id, name, color }): WebFlag => ({ id, name, color })) }),
    },
    'POST /api/web/flags': {
      pull: 'flag-create',
      body: looksIn,
      local(asked) {
        const { name, color } = looksIn(asked);
        const id = db.createFlag(name, color);
        return { flag: { id, name, color } };
      },
    },
    'POST /api/web/flags/reorder': {
      pull: 'flag-order',
      local({ body }) {
        db.reorderFlags(body.ids);
        return DONE;
      },
    },
    'POST /api/web/flags/:id': {
      pull: 'flag-update',
      body: looksIn,
      local(asked) {
        const { name, color } = looksIn(asked);
        db.updateFlag(flagOf(asked), name, color);
        return DONE;
      },
    },
    'DELETE /api/web/flags/:id': {
      pull: 'flag-delete',
      local(asked) {
        db.deleteFlag(flagOf(asked));
        return DONE;
      },
    },
  };
}

/** The name and the colour of a flag or a roulette. */
export function looksIn({ body }: Asked): Pick<WebFlag, 'name' | 'color'> {
  return {
    name: cutText(textOf(body.name ?? '').trim(), 60),
    color: cutText(textOf(body.color ?? '#e74c3c'), 20),
  };
}
