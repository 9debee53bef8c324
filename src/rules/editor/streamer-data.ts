import type { ActionSet, Flag } from '../records.ts';

/** What the server shows every page of the streamer's own, whole, when it connects and after each change. */
export type StreamerData = Readonly<{
  dbId: number;
  /** The account on this computer. */
  username: string;
  /** As it was stored: perhaps with "@". */
  tiktokId: string;
  minecraftUsername: string;
  /** Favourites first, then the one edited last. */
  sets: readonly ActionSet[];
  flags: readonly Flag[];
}>;
