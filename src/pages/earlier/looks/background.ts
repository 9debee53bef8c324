import type { OverlaySettings } from '../../../rules/overlay/overlay-settings.ts';
import { ask, LONG_LIMIT_MS, reasonOf } from '../../editor/saving/request.ts';
import type { OpenedLook } from './looks.ts';

/**
 * The picture or video behind a look's gift list. The server keeps one file for each look: a former one is gone, so none of
 * this can be taken back.
 */

type Background = Pick<OverlaySettings, 'bgUrl' | 'bgType' | 'bgEnabled'>;

const pathOf = ({ id }: OpenedLook) => `/api/overlay/background?profileId=${id}`;

/** Answers why it failed, or nothing. The look that it was chosen for gets it, whichever is open by then. */
export async function uploadBackground(look: OpenedLook, file: File): Promise<string> {
  const form = new FormData();
  form.set('file', file);
  const answer = await ask<{ url: string; type: OverlaySettings['bgType'] }>('POST', pathOf(look), {
    body: form,
    limitMs: LONG_LIMIT_MS,
  });
  if (!answer.ok) return reasonOf(answer, 'アップロードに失敗しました');
  const { url, type } = answer.data;
  show(look, { bgUrl: url, bgType: type, bgEnabled: true });
  return '';
}

export function removeBackground(look: OpenedLook): void {
  void ask('DELETE', pathOf(look));
  show(look, { bgUrl: null, bgType: 'image', bgEnabled: false });
}

function show({ record }: OpenedLook, background: Background) {
  record.change(background, { isStep: false });
  void record.flush();
}
