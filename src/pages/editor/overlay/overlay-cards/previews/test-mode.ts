import { type ReadonlySignal, signal } from '@preact/signals';

/**
 * A preview that a test has reached shows only that, and no sample viewers any more, until it is told to go back. It says
 * so itself. One at a time: the next test sends the last one's preview back.
 */
const tested = signal<Window | null>(null);
export const testedPreview: ReadonlySignal<Window | null> = tested;

export interface PreviewReport {
  win?: Window;
  mode?: unknown;
}

/** Called by the previews. */
export function previewReports({ win, mode }: PreviewReport = {}): void {
  if (!win) return;
  const former = tested.peek();
  if (mode === 'test') {
    tested.value = win;
    if (former && former !== win) backToSample(former);
  } else if (former === win) {
    tested.value = null;
  }
}

export function backToSample(preview: Window): void {
  preview.postMessage({ type: 'qvr-preview-mode', mode: 'sample' }, location.origin);
}

export function endPreviewTest(): void {
  if (tested.peek()) backToSample(tested.peek() as Window);
}

/** One that is gone would stay in memory for it. */
export function previewsUnloaded(): void {
  if (tested.peek()?.closed) tested.value = null;
}

/** It has loaded anew, and begins with sample viewers. */
export function previewLoaded(preview: Window | null): void {
  if (preview && tested.peek() === preview) tested.value = null;
}
