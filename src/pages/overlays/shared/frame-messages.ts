import { isRecord } from '../../../rules/values.ts';

/** What the editor and the my-screen page send into the overlays that they frame. */
export type FrameMessage =
  /** `settings`: the looks as the editor shows them now, not saved yet. */
  | 'plumivo-overlay-settings'
  /** Rules were changed: read the data again. */
  | 'plumivo-overlay-refresh'
  /** `gm`: the running gift multiplier or null. */
  | 'qvr-preview-multiplier'
  /** `metrics`: the live's numbers as the server has just pushed them, for a smart bar. */
  | 'plumivo-overlay-numbers'
  /** `payload`: what the server has just pushed, for a ranking. */
  | 'plumivo-overlay-rank';

type Handler = (message: Readonly<Record<string, unknown>>) => void;

/** Hears messages of this page's own origin. What they hold is unchecked. */
export function onFrameMessage(handlers: Partial<Record<FrameMessage, Handler>>): void {
  window.addEventListener('message', ({ origin, data }) => {
    if (origin !== location.origin || !isRecord(data)) return;
    const handler = Object.entries(handlers).find(([type]) => type === data.type)?.[1];
    handler?.(data);
  });
}

/** Tells the page that frames this one, if there is one. `receiver`: the origin that may hear it. */
export function tellParent(message: { type: string; [field: string]: unknown }, receiver: string): void {
  if (window.parent === window) return;
  try {
    window.parent.postMessage(message, receiver);
  } catch {
    // A page without an origin can't be named as the receiver.
  }
}
