import type { Bluetooth } from './bluetooth.ts';
import type { Covers } from './cover.ts';

/**
 * A host runs this in the window's page before it closes it: the page saves its last edit. A browser that closes a page
 * gives it half a second for that, which isn't enough while a game keeps the machine busy.
 */
export const LEAVE_PAGE = "dispatchEvent(new Event('pagehide'))";

/**
 * What the shell asks of a window system. The rules of the program are written against this alone; a host (the
 * browser that the machine already has, or Electron) stands behind it.
 */
export interface Desktop {
  /** Opens the program's window on a page. Fails when the machine has no display or no browser. */
  openWindow(options: WindowOptions): Promise<DesktopWindow>;
  /** The folder that the user chose. When there is none, it is empty or the promise fails. */
  pickFolder(options: { title: string; defaultPath: string }): Promise<string>;
  /** Opens an address in the user's own browser. */
  openOutside(address: string): void;
  bluetooth: Bluetooth;
  covers: Covers;
}

export interface WindowOptions {
  address: string;
  width: number;
  height: number;
  /** Whether the window may go to an address. False leaves the page where it is. */
  mayNavigate(address: string): boolean;
  /** A page asked for a window of its own; none opens. */
  onNewWindow(address: string): void;
  /**
   * Names the program's own action for a key, or none, before the page sees the key. A host may run the source
   * text of this function inside the page, so it uses nothing but its argument.
   */
  appKey(key: KeyPress): string | null;
  onAppKey(action: string): void;
  onLoaded(): void;
  /**
   * The page itself, not a frame in it, could not be loaded. True leaves the window with the page that it has, for the
   * next try; false shows the failure.
   */
  onLoadFailed(reason: string): boolean;
  /** The page's process died. */
  onCrashed(): void;
  /** The window has been closed. Comes once. */
  onClosed(): void;
  /** In place of `onClosed`, the window has gone though nobody closed it. */
  onLost(): void;
}

export interface KeyPress {
  /** The character that the key produces, or the key's name. */
  key: string;
  ctrl: boolean;
  alt: boolean;
  meta: boolean;
  shift: boolean;
}

/** A page that runs beside the window and that nobody sees. It is never slowed down, and may make itself heard. */
export interface HiddenPage {
  /** Calls the page's function `fromShell`. */
  send(message: unknown): void;
  close(): void;
}

export interface HiddenPageOptions {
  address: string;
  /** The page calls `tellShell` with a text. */
  onMessage(text: string): void;
  /** It has gone with the window, or its process died. Not after `close`. */
  onLost(): void;
}

export interface DesktopWindow {
  /** Completes when the page is loaded. It goes with the window. */
  openHidden(options: HiddenPageOptions): Promise<HiddenPage>;
  load(address: string): void;
  reload(): void;
  /** Restores a minimised window and brings it to the front. */
  raise(): void;
  zoom(step: 'in' | 'out' | 'reset'): void;
  close(): void;
}
