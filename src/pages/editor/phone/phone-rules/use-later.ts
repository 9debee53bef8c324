import { useEffect, useState } from 'preact/hooks';

const loaded = new WeakMap<() => Promise<unknown>, unknown>();

interface Later<Part> {
  /** Null until it is there. */
  part: Part | null;
  hasFailed: boolean;
  retry(): unknown;
}

/** What is too large for the page's start, and comes when it is first opened. `load` is the same function each time. */
export function useLater<Part>(load: () => Promise<Part>): Later<Part> {
  const [later, setLater] = useState({ part: (loaded.get(load) ?? null) as Part | null, hasFailed: false });
  const read = async () => {
    setLater({ part: null, hasFailed: false });
    try {
      const part = await load();
      loaded.set(load, part);
      setLater({ part, hasFailed: false });
    } catch {
      setLater({ part: null, hasFailed: true });
    }
  };
  useEffect(() => {
    if (!later.part) void read();
  }, []);
  return { ...later, retry: read };
}
