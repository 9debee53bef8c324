import { signal } from '@preact/signals';
import type { ComponentType } from 'preact';

/** What features show in an open set: above all the rest, in the middle, or in the column beside it. */
export interface SetPanel {
  place: 'top' | 'main' | 'side';
  /** What it is to the streamer: "アクション一覧". */
  name: string;
  /** Drawn anew for each set that is opened. */
  view: ComponentType;
}

export const panels = signal<readonly SetPanel[]>([]);

/** In each place they stand in the order in which they were registered. */
export function registerPanel(panel: SetPanel): void {
  panels.value = [...panels.value, panel];
}
