let mayPlay = () => true;

/** For the member site's pages: of the streamer's tabs and devices one is heard. The program's page always is. */
export function registerHearing(isHeard: () => boolean): void {
  mayPlay = isHeard;
}

/** Whether this page is to make the sounds of the live. */
export function isHeardHere(): boolean {
  return mayPlay();
}
