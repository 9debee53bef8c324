import { signal } from '@preact/signals';
import { askFor } from '../../editor/saving/request.ts';
import { createStore } from '../../editor/saving/store.ts';

export const GAMES = ['Minecraft', 'Pavlok', 'リアル妨害'] as const;
export type Game = (typeof GAMES)[number];

/** A name for a new set, and what such a set is for. */
export interface Preset {
  /** The plugins that ship with the program for it. Null: none. */
  serverKey: string | null;
  name: string;
  description: string;
  actions: readonly { name: string; triggerType: string }[];
  videoUrl?: string;
}

/** Those for Minecraft. Other games have none. */
export const pluginSets = createStore(() => askFor('/api/plugin-sets', (list: readonly Preset[]) => list));

/** The game whose presets are shown. */
export const presetsOf = signal<Game | null>(null);

/** Where a video can be played within the page. */
export function embedAddress(video: string): string {
  return video
    .replace('youtu.be/', 'www.youtube.com/embed/')
    .replace(/watch\?v=([^&]+)(&?)/, (_, id, more) => `embed/${id}${more && '?'}`);
}
