import type { Platform } from '../../../src/rules/platforms.ts';

interface SiteState {
  hasId: boolean;
  connected: boolean;
  busy: boolean;
}

/** What the editor's page has on the window. */
interface Named {
  __qvrLive?(): Record<Platform, SiteState>;
  doToggleService?(site: Platform): unknown;
}

/** The bar's button for the live: how it stands, and one press to change it. */
export function showConnection(button: HTMLButtonElement): void {
  const named = window as Named;
  const sites = () => Object.entries(named.__qvrLive?.() ?? {}) as [Platform, SiteState][];
  const draw = () => {
    const isLive = sites().some(([, { connected }]) => connected);
    const isBusy = sites().some(([, { busy }]) => busy);
    button.textContent = isBusy ? '接続中…' : isLive ? '配信中' : '配信に接続';
    button.classList.toggle('phone-bar-live', isLive && !isBusy);
  };
  button.onclick = () => {
    const [site] = sites().find(([, { connected }]) => connected) ?? sites().find(([, { hasId }]) => hasId) ?? [];
    named.doToggleService?.(site ?? 'tiktok');
    draw();
  };
  setInterval(draw, 1000);
}
