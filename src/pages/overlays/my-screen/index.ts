import { normalizeAspect, normalizeMyScreenItem } from '../../../rules/overlay/my-screen.ts';
import { asList, asRecord, isRecord } from '../../../rules/values.ts';
import type { MyScreenCore } from '../shared/page-faces.ts';
import { ask } from '../shared/poll.ts';
import { type Canvas, createCanvas } from './canvas.ts';
import { flushEditor, type LayoutEditor, mountLayout } from './editor/layout-editor.ts';
import { mountLookOnly } from './editor/look-only.ts';
import { applyExtraKinds, defaultBox, isKnown, partLabel } from './kinds.ts';
import { measureContent } from './measure.ts';

export type { Box } from './arrange.ts';
export type { EditorOptions, ExtraFrame, Layout, LayoutEditor } from './editor/layout-editor.ts';
export type { ChangedFrame, LookOnlyOptions } from './editor/look-only.ts';
export { applyExtraKinds, defaultBox, flushEditor };

const POLL_MS = 5000;

/**
 * My screen: the streamer's arrangement of overlays, and the editor for it. `polls`: this page is the one in the streaming
 * software, and reads by itself what to show.
 */
export function startMyScreen({ polls }: { polls: boolean }): MyScreenCore {
  if (polls) {
    poll();
    setInterval(poll, POLL_MS);
  }
  return { render, clearDisplay, mountEditor, flushEditor, defaultBox, partLabel, measureContent };
}

const mounted = new WeakMap<HTMLElement, LayoutEditor>();

/** Draws the editor of a layout into the element. It stores nothing: `onSave` brings what the streamer has done. */
export const mountEditor: MyScreenCore['mountEditor'] = (host, layout, options = {}) => {
  if (!host) return null;
  applyExtraKinds();
  mounted.get(host)?.close();
  const isLookOnly = 'readOnlyParts' in options && options.readOnlyParts;
  const editor = isLookOnly ? mountLookOnly(host, layout, options) : mountLayout(host, layout, options);
  mounted.set(host, editor);
  return editor;
};

let display: Canvas | null = null;
const fitPicture = () => display?.scaleInto(innerWidth, innerHeight);

const render: MyScreenCore['render'] = (layout, addressOf) => {
  applyExtraKinds();
  if (!display) {
    display = createCanvas({ addressOf });
    document.body.append(display.element);
    window.addEventListener('resize', fitPicture);
  }
  const { aspect, items } = asRecord(layout);
  const parts = asList(items).flatMap((item) => {
    const { kind } = asRecord(item);
    return typeof kind === 'string' && isKnown(kind) ? [normalizeMyScreenItem(kind, item)] : [];
  });
  display.draw(
    normalizeAspect(aspect),
    parts.filter(({ hidden }) => !hidden),
  );
  fitPicture();
};

function clearDisplay(): void {
  window.removeEventListener('resize', fitPicture);
  display?.close();
  display = null;
}

/** What is no layout leaves the picture as it is. */
async function poll(): Promise<void> {
  const answer = await ask('/api/overlay/my-screens');
  if (answer.kind !== 'data') return;
  const { myScreens, myScreenActive } = answer.data;
  const layout = asList(myScreens)[Number(myScreenActive)];
  if (isRecord(layout)) render(layout);
}
