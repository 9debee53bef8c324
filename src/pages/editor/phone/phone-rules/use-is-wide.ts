import { useEffect, useState } from 'preact/hooks';
import { topModal } from '../../ui/index.ts';

const WIDE = '(width > 640px)';

/** A phone held sideways, or a tablet. It may be turned with a sheet open: what stands in that stays as it is. */
export function useIsWide(): boolean {
  const [isWide, setWide] = useState(() => matchMedia(WIDE).matches);
  useEffect(() => {
    const query = matchMedia(WIDE);
    const follow = () => {
      if (!topModal.peek()) setWide(query.matches);
    };
    query.addEventListener('change', follow);
    const stop = topModal.subscribe(follow);
    return () => {
      query.removeEventListener('change', follow);
      stop();
    };
  }, []);
  return isWide;
}
