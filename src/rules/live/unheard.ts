/**
 * What the server sends many times a second during a live. A page that doesn't listen to one of these says so when it
 * connects, and is spared it. Whoever says nothing gets all.
 */
export const FREQUENT_NEWS = ['log', 'mcServerLog', 'overlay:update'] as const;

/** What a page says as it connects. By then everybody on it listens who ever will. */
export function unheardOn(line: { hasListeners(event: (typeof FREQUENT_NEWS)[number]): boolean }) {
  return { unheard: FREQUENT_NEWS.filter((event) => !line.hasListeners(event)) };
}
