import type { WebAction, WebActionSave } from '../../../rules/editor-records.ts';
import { actions, actionsSetId, postAction } from '../rule-list/index.ts';
import { makeOnce } from '../saving/make-once.ts';
import { type Answer, ask } from '../saving/request.ts';

/** For one rule of the set, however often it has to be sent. Gives it as it is stored. */
export function saveOnce(setId: number): (body: WebActionSave) => Promise<Answer<WebAction>> {
  const post = async (body: WebActionSave): Promise<Answer<WebAction>> => {
    const answer = await postAction(setId, body);
    return answer.ok ? { ...answer, data: answer.data.action } : answer;
  };
  const atFirst = actions.value ?? [];
  const make = makeOnce<WebActionSave, WebAction>({
    create: post,
    update: (id, body) => post({ ...body, id }),
    async list() {
      const answer = await ask<{ actions: readonly WebAction[] }>('GET', `/api/web/actions?setId=${setId}`);
      return answer.ok ? { ...answer, data: answer.data.actions } : answer;
    },
    // Another set may be open by now.
    known: () => (actionsSetId.value === setId && actions.value) || atFirst,
    keyOf: ({ name, triggerType, gift_name }) => JSON.stringify([name, triggerType, gift_name]),
  });
  return (body) => (body.id ? post(body) : make(body));
}
