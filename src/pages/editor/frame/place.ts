import { boot } from '../boot.ts';

interface Place {
  /** On the streamer's own machine, beside the game servers and devices. Else at the member site, in any browser. */
  inProgram: boolean;
}

/** Where this page runs. Fixed when it loads. */
export const place: Readonly<Place> = {
  inProgram: boot.__IS_APP === true,
};

/** An overlay's page as the editor frames it. `query` says which, and how: "?view=smart-bar&preview=1". */
export function previewAddress(query: string): string {
  return `/o/${boot.STUDIO_OT}${query}`;
}
