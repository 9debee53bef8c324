/**
 * The one text form in which the member site's ids are stored and compared. A number that was once stored as floating
 * point reads "2.0" and would never match the site's "2": its children would silently lose their set.
 */
export function canonicalRemoteId(id: unknown): string | null {
  if (id === null || id === undefined) return null;
  return String(id).replace(/^(-?\d+)\.0+$/, '$1');
}
