import { boot } from '../boot.ts';

/** An overlay's page as the editor frames it. `query` says which, and how: "?view=smart-bar&preview=1". */
export function previewAddress(query: string): string {
  return `/o/${boot.STUDIO_OT}${query}`;
}
