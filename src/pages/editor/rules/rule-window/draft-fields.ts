import { signal } from '@preact/signals';
import type { SaveStateValue } from '../../ui/index.ts';
import { createPictureArrival } from './picture-arrival.ts';
import type { RuleDraft } from './rule-draft.ts';

/** The draft of one opening of a rule window, with a picture that may be on its way to it. */
export function draftFields<Draft extends RuleDraft>(first: Draft) {
  const draft = signal(first);
  const change = (fields: Partial<Draft>) => {
    draft.value = { ...draft.value, ...fields };
  };
  const takeImage = (image: string | null) => change({ image } as Partial<Draft>);
  const picture = createPictureArrival(takeImage);
  return {
    picture,
    draft,
    state: signal<SaveStateValue>({ is: 'unchanged' }),
    isRefused: signal(false),
    arriving: picture.arriving,
    change,
    isChanged: () => draft.value !== first || picture.arriving.value !== null,
    clearPicture() {
      picture.forget();
      takeImage(null);
    },
  };
}
