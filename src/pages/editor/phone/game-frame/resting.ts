import { type ReadonlySignal, signal } from '@preact/signals';

const AFTER_MS = 300;

const resting = signal(false);
let isFollowing = false;

/**
 * While the site's phone page plays a game, overlays don't run beside it: that is too much for a phone. Nor do those of a
 * stage that is drawn meanwhile.
 */
export function overlaysRest(): ReadonlySignal<boolean> {
  if (isFollowing) return resting;
  isFollowing = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  addEventListener('qvm-play', () => {
    clearTimeout(timer);
    resting.value = true;
  });
  addEventListener('qvm-play-end', () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      resting.value = false;
    }, AFTER_MS);
  });
  return resting;
}
