import type { WebSound } from '../../../../rules/editor/rules.ts';
import { hearSound } from './player.ts';
import { editSound, type SaveSound, type SoundEditing } from './sound-editing.ts';

/** How a page keeps the sounds of its rules, and lets them be heard. Volumes are 0 to 100. */
export interface SoundWays {
  edit(stored: WebSound | null, store: SaveSound): SoundEditing;
  /** One that the streamer brings. */
  hear(url: string, volume: number): unknown;
  hearListed(url: string, volume: number): unknown;
  /** What is said of a file that the rule has already. */
  ofKept?(url: string): string;
  /** The volume for one from a list is being changed. */
  turn?(volume: number): unknown;
  /** Of one from a list, where there was none before. Absent: what is set for the streamer's own. */
  firstVolume?: number;
}

/** Whatever is set for the rule, it can be heard. */
const HEARD_AT = 70;

export const EDITOR_SOUNDS: SoundWays = {
  edit: editSound,
  hear: hearSound,
  hearListed: (url) => hearSound(url, HEARD_AT),
};
