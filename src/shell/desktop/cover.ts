/**
 * A page over the whole primary display: above every other window, full-screen games too, on every workspace, without a
 * frame, see-through where the page is, and in no recording of the screen. A host that can't do the last two shows only
 * pages that take input.
 */
export interface Cover {
  close(): void;
}

export interface CoverOptions {
  address: string;
  /**
   * True: it takes keyboard and mouse, and takes them back when another window gets them. False: both go to the game
   * below, and the page may film the display, if it is a file of the program.
   */
  takesInput: boolean;
  /** The page has written this text to its console. */
  onMessage(text: string): void;
  /** Escape was pressed. The page hears it too, unless it hangs. */
  onEscape(): void;
  /** The page or a frame in it could not be loaded, or its process has died. */
  onFailed(reason: string): void;
  /** It has gone, whoever closed it. */
  onClosed(): void;
}

export interface Covers {
  open(options: CoverOptions): Promise<Cover>;
  /** Ctrl+Alt+M, in whatever program it is pressed, until the returned function is called. */
  onHotkey(run: () => void): () => void;
}
