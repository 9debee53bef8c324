import { textOf } from '../../../../rules/text.ts';
import { previewsPlay, previewsSound } from '../../overlay/overlay-cards/previews/index.ts';
import type { PictureScreen } from '../game-frame/index.ts';
import { shelfEntry } from '../game-frame/shelf/index.ts';

const ELEMENT = 'phone-frame';

let screen: PictureScreen | null = null;

async function draw(element: HTMLElement, of: PictureScreen | null): Promise<void> {
  const { drawPictureFrame } = await import('../game-frame/index.ts');
  if (of) drawPictureFrame(element, of);
}

/** The site streams pictures, too, and has overlays placed around them as around a game. */
export const frameNames = {
  __qvrFrameEditor: {
    /** The screen puts it in itself, and the rest is drawn there. */
    html(of: PictureScreen): string {
      screen = of;
      return `<${ELEMENT}></${ELEMENT}>`;
    },
    /** Also when the screen has changed something by itself. */
    bind() {
      for (const element of document.querySelectorAll<HTMLElement>(ELEMENT)) void draw(element, screen);
    },
    /** One of the overlays that can be placed. */
    shelf: (id?: unknown) => shelfEntry(textOf(id ?? '')) ?? null,
  },
  /** Overlays in previews look for these on the windows around them. */
  __qvrPvAutoOn: previewsPlay,
  __qvrPvSoundOn: previewsSound,
};

export function startPhoneFrame(): void {
  customElements.define(
    ELEMENT,
    class extends HTMLElement {
      readonly #screen = screen;
      connectedCallback() {
        void draw(this, this.#screen);
      }
      disconnectedCallback() {
        void draw(this, this.#screen);
      }
    },
  );
}
