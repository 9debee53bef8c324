import { signal } from '@preact/signals';
import type { Orientation, OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { cardOf, OV_BUNDLE_OF } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { remember, remembered } from '../../../saving/browser-storage.ts';

/** As a stream on a phone, and as a new source of the streaming software. */
export const PREVIEW_SIZES: Readonly<Record<Orientation, { width: number; height: number }>> = {
  portrait: { width: 450, height: 800 },
  landscape: { width: 800, height: 600 },
};

const STORED = 'novPrevOrient:';

/** What was chosen in this page, by card. */
const chosen = signal<Readonly<Record<string, Orientation>>>({});

/** How the preview is turned, where it can be: a way to look at it, and no setting. Kinds of one bundle turn together. */
export function orientationOf({ id, prev }: OverlayKind): Orientation | null {
  const began = OV_BUNDLE_OF.has(id) ? 'landscape' : prev;
  if (!began) return null;
  const stored = chosen.value[cardOf(id)] ?? remembered(STORED + cardOf(id));
  return stored === 'portrait' || stored === 'landscape' ? stored : began;
}

export function turnPreview({ id }: OverlayKind, orientation: Orientation): void {
  chosen.value = { ...chosen.peek(), [cardOf(id)]: orientation };
  remember(STORED + cardOf(id), orientation);
}
