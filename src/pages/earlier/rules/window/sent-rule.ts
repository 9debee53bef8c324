import { draftFields } from '../../../editor/rules/rule-window/draft-fields.ts';
import type { RuleDraft } from '../../../editor/rules/rule-window/rule-draft.ts';
import { appAlert } from '../../../editor/ui/index.ts';
import { readPicture } from './read-picture.ts';

/**
 * A rule in its window that goes out as a command of the page. `send`: false when nothing was sent, which the streamer has
 * been told by then; all that was typed stays.
 */
export function editSentRule<Draft extends RuleDraft>(first: Draft, send: () => Promise<boolean>, close: () => void) {
  const fields = draftFields(first);
  const { picture, state } = fields;
  return {
    ...fields,
    bringPicture: (file: File) => picture.expect(readPicture(file), null),
    async save() {
      state.value = { is: 'saving' };
      const isSent = (await picture.isThere()) && (await send());
      state.value = { is: 'unchanged' };
      if (isSent) close();
    },
    close,
  };
}

export async function refuse(reason: string): Promise<false> {
  await appAlert(reason);
  return false;
}
