/** The Minecraft servers that this program runs: one for each set, at most one at a time. */
export interface GameServers {
  /** Null when no server runs, when the running one is the set's own, and without a set. */
  checkRunningSetMismatch(setId: number | null): SetMismatch | null;
}

/** The world of another set runs, and commands go there. A set without a name is "セット<id>". */
export interface SetMismatch {
  runningSetId: number;
  runningSetName: string;
  actionSetId: number;
  actionSetName: string;
}
