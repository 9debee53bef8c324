const REMEMBERED = 4000;

/** True once for each id, as far back as the last thousands. Without an id there is no telling, so it counts as new. */
export function createSeenIds(): (id: string) => boolean {
  let latest = new Set<string>();
  let before = new Set<string>();
  return (id) => {
    if (!id || id === '0') return true;
    if (latest.has(id) || before.has(id)) return false;
    latest.add(id);
    if (latest.size === REMEMBERED) {
      before = latest;
      latest = new Set();
    }
    return true;
  };
}
