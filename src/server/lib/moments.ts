/** After so long an event's commands have reached the game. What nobody waits for begins then, and not before. */
export const COMMANDS_SENT_MS = 3;

/**
 * From the server's start to the window's painted page. Who asks the web only then doesn't hold the page up: the first to
 * ask loads `fetch`, and that takes a tenth of the whole start.
 */
export const PAGE_FIRST_MS = 300;
