import { textOf } from '../../../../rules/text.ts';
import { followGuide, guideProgress, saveChannel, showGuide } from '../../tabs/first-live/phone/index.ts';
import { homeHasChanged } from './home.ts';

const ELEMENT = 'phone-guide';

/** The guide to the first live. */
export const guideNames = {
  __qvrFlow: {
    /** The page puts it in itself, and the guide draws itself there. On a phone it is always the phone's. */
    html: () => `<${ELEMENT}></${ELEMENT}>`,
    progress: (mode?: unknown) => guideProgress(mode === 'm'),
  },
  __qvrSaveChannelId: (site: unknown, text?: unknown) => saveChannel(textOf(site), textOf(text ?? '')),
};

export function startPhoneGuide(): void {
  customElements.define(
    ELEMENT,
    class extends HTMLElement {
      connectedCallback() {
        void showGuide(this);
      }
      disconnectedCallback() {
        void showGuide(this);
      }
    },
  );
  followGuide(homeHasChanged);
}
