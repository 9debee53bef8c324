/** A picture that can't be loaded leaves no mark in its cell. The background decides for itself. */
export function removeBrokenPictures(): void {
  document.addEventListener(
    'error',
    ({ target }) => {
      if (!(target instanceof HTMLImageElement) || target.closest('#bg')) return;
      (target.closest('.side-action') ?? target).remove();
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
