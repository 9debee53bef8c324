import { type ReadonlySignal, useSignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';

/** Each is a whole page. A phone that loads them all at once, or with each sweep, gives up. */
const MOST = 6;
const STILL_MS = 250;
const EACH_MS = 150;

/**
 * Which cards of a long list show their live picture: a few that are in sight, once the list stands still, one after the
 * other. What leaves the sight loses it at once.
 *
 * `ids`: in the order of the list. Each card has its own as `data-id`.
 */
export function useLivePictures(
  list: RefObject<HTMLElement | null>,
  ids: readonly string[],
): ReadonlySignal<readonly string[]> {
  const live = useSignal<readonly string[]>([]);
  const key = ids.join();
  useEffect(() => {
    const seen = new Set<string>();
    let timer: ReturnType<typeof setTimeout>;
    const keep = (wanted: (id: string) => boolean) => {
      if (!live.peek().every(wanted)) live.value = live.peek().filter(wanted);
    };
    const load = ([next, ...others]: readonly string[]) => {
      if (next === undefined) return;
      if (!live.peek().includes(next)) live.value = [...live.peek(), next];
      timer = setTimeout(load, EACH_MS, others);
    };
    const settle = () => {
      const wanted = key
        .split(',')
        .filter((id) => seen.has(id))
        .slice(0, MOST);
      keep((id) => wanted.includes(id));
      load(wanted);
    };
    const observer = new IntersectionObserver((changes) => {
      for (const { target, isIntersecting } of changes) {
        const { id = '' } = (target as HTMLElement).dataset;
        if (isIntersecting) seen.add(id);
        else seen.delete(id);
      }
      keep((id) => seen.has(id));
      clearTimeout(timer);
      timer = setTimeout(settle, STILL_MS);
    });
    for (const card of list.current?.querySelectorAll('[data-id]') ?? []) observer.observe(card);
    return () => {
      observer.disconnect();
      clearTimeout(timer);
      live.value = [];
    };
  }, [key, list, live]);
  return live;
}
