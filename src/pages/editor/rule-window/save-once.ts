import type { WebAction, WebActionSave } from '../../../rules/editor-records.ts';
import { actions, postAction } from '../rule-list/index.ts';
import { type Answer, ask, type Failure } from '../saving/request.ts';

type Saved = Answer<{ action: WebAction }>;

interface Lost {
  body: WebActionSave;
  /** The rules that were there before. */
  before: ReadonlySet<number>;
  failure: Failure;
}

/**
 * For one new rule, however often it has to be sent: it may have been stored although its answer got lost, and with a
 * second one each gift would fire twice.
 */
export function saveOnce(setId: number): (body: WebActionSave) => Promise<Saved> {
  let lost: Lost | null = null;

  /** Null when it isn't there, and the failure when nobody can tell. */
  async function find({ body, before, failure }: Lost): Promise<WebAction | null | Failure> {
    const answer = await ask<{ actions: readonly WebAction[] }>('GET', `/api/web/actions?setId=${setId}`);
    if (!answer.ok) return failure;
    const sent = keyOf(body);
    return answer.data.actions.find((rule) => !before.has(rule.id) && keyOf(rule) === sent) ?? null;
  }

  return async (body) => {
    if (lost) {
      const found = await find(lost);
      if (found && 'ok' in found) return found;
      lost = null;
      if (found) return postAction(setId, { ...body, id: found.id });
    }
    const before = new Set(actions.value?.map(({ id }) => id));
    const answer = await postAction(setId, body);
    const isRefused = answer.status >= 400 && answer.status < 500;
    if (!answer.ok && !isRefused && !body.id) lost = { body, before, failure: answer };
    return answer;
  };
}

function keyOf({ name, triggerType, gift_name }: Partial<WebAction>): string {
  return JSON.stringify([name, triggerType, gift_name]);
}
