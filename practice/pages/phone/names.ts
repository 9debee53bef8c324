import type { Platform } from '../../../src/rules/platforms.ts';

interface SiteState {
  hasId: boolean;
  connected: boolean;
  busy: boolean;
}

interface Tile {
  key: string;
  name: string;
  img?: string;
}

/** What the editor's screens have on the window. The site's own bar and home know them by nothing else. */
interface Names {
  STUDIO_GUEST: boolean;
  STUDIO_OT: string;
  __qvrGuestLogin(reason: string): void;
  __ttsOn(): boolean;
  __ttsSummary(): string;
  toggleTtsOn(): void;
  openTtsPanel(): void;
  __qvrLive(): Record<Platform, SiteState>;
  doToggleService(site: Platform): unknown;
  __qvrFlow: { html(): string; progress(mode: 'm'): { done: number; total: number } };
  mobileHomeGames(): readonly { id: string; multi: boolean }[];
  mobileOpen(game: string): void;
  homeMobileRows(): { loaded: boolean; fresh: readonly Tile[]; games: readonly Tile[] };
  homePickOpen(key: string): void;
  jaWbr(name: string): string;
  __qvrCamUrl(): string;
}

export const editor = window as unknown as Names;

/** Guests are asked to sign in. */
export const orSignIn = (reason: string, action: () => void) => () =>
  editor.STUDIO_GUEST ? editor.__qvrGuestLogin(reason) : action();
