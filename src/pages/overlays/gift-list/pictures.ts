/** Before what could not be loaded is asked for again. */
export const RETRY_MS = 30_000;

/**
 * A picture that can't be loaded leaves no mark in its cell until it can: a list stays on stream for hours, and what it is
 * made of may be away for a moment. The background decides for itself.
 */
export function leaveOutBrokenPictures(): void {
  document.addEventListener(
    'error',
    ({ target }) => {
      if (!(target instanceof HTMLImageElement) || target.closest('#bg')) return;
      const place = document.createComment('');
      const box = target.closest('.side-action') ?? target;
      box.replaceWith(place);
      const tryAgain = () => {
        // The list has been drawn anew meanwhile.
        if (!place.isConnected) return;
        const probe = new Image();
        probe.onload = () => {
          place.replaceWith(box);
          target.src = probe.src;
        };
        probe.onerror = () => setTimeout(tryAgain, RETRY_MS);
        probe.src = target.src;
      };
      setTimeout(tryAgain, RETRY_MS);
    },
    // An error doesn't rise to the document by itself.
    true,
  );
}

/** Calls back for each picture that isn't there yet, whether it comes or fails. */
export function whenPicturesCome(track: HTMLElement, measureAgain: () => void): void {
  for (const picture of track.querySelectorAll('img')) {
    if (picture.complete) continue;
    picture.addEventListener('load', measureAgain, { once: true });
    picture.addEventListener('error', measureAgain, { once: true });
  }
}
