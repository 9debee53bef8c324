import { useEffect, useState } from 'preact/hooks';

const AFTER_MS = 300;

/** While the site's phone page plays a game, overlays don't run beside it: that is too much for a phone. */
export function useResting(): boolean {
  const [isResting, setResting] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const turn = (isPlaying: boolean) => () => {
      clearTimeout(timer);
      if (isPlaying) setResting(true);
      else timer = setTimeout(() => setResting(false), AFTER_MS);
    };
    const [begin, end] = [turn(true), turn(false)];
    addEventListener('qvm-play', begin);
    addEventListener('qvm-play-end', end);
    return () => {
      clearTimeout(timer);
      removeEventListener('qvm-play', begin);
      removeEventListener('qvm-play-end', end);
    };
  }, []);
  return isResting;
}
