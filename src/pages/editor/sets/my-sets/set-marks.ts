import { computed, signal } from '@preact/signals';

/** What sets do now, by their ids in the list. Whoever learns of it replaces the record; the cards follow. */
export interface SetMarks {
  /** The live's own set. */
  connected: number | null;
  /** Nobody has said which that is. It is marked so because it is open. */
  isSupposed?: boolean;
  /** The one whose rules, screens and games are used while nothing is live. */
  using: number | null;
  /** Their Minecraft servers run, or are about to. */
  running: ReadonlySet<number>;
}

export const setMarks = signal<SetMarks>({ connected: null, using: null, running: new Set() });

/** The one whose rules, screens and games the stream uses. */
export const setInUse = computed(() => {
  const { connected, isSupposed, using } = setMarks.value;
  return isSupposed ? using : (connected ?? using);
});
