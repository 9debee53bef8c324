import type { Browser } from './browser-pipe.ts';
import type { DesktopWindow, HiddenPageOptions } from './desktop.ts';

/** The pages of a browser that no window shows. */
interface HiddenPages {
  open: DesktopWindow['openHidden'];
  /** False for an event of another page. */
  take(event: { method: string; params: object; sessionId?: string }): boolean;
  /** The browser has ended. */
  lost(): void;
}

export function createHiddenPages(browser: Browser): HiddenPages {
  const pages = new Map<string, HiddenPageOptions & { loaded: PromiseWithResolvers<void> }>();

  function lose(session: string) {
    const page = pages.get(session);
    pages.delete(session);
    page?.loaded.reject(new Error('the page has gone'));
    page?.onLost();
  }

  return {
    async open(options) {
      const { targetId } = await browser.send<{ targetId: string }>('Target.createTarget', {
        url: 'about:blank',
        hidden: true,
      });
      const { sessionId: session } = await browser.send<{ sessionId: string }>('Target.attachToTarget', {
        targetId,
        flatten: true,
      });
      const close = () => {
        pages.delete(session);
        browser.send('Target.closeTarget', { targetId });
      };
      const loaded = Promise.withResolvers<void>();
      const onLost = () => {
        // A page whose process has died would stay as an empty one.
        close();
        options.onLost();
      };
      pages.set(session, { ...options, onLost, loaded });
      browser.send('Page.enable', {}, session);
      browser.send('Runtime.enable', {}, session);
      browser.send('Runtime.addBinding', { name: 'tellShell' }, session);
      browser.send('Page.navigate', { url: options.address }, session);
      await loaded.promise;
      return {
        send(message) {
          browser.send('Runtime.evaluate', { expression: `fromShell(${JSON.stringify(message)})` }, session);
        },
        close,
      };
    },

    take({ method, params, sessionId = '' }) {
      const page = pages.get(sessionId);
      if (!page) return false;
      if (method === 'Page.loadEventFired') page.loaded.resolve();
      else if (method === 'Runtime.bindingCalled') page.onMessage((params as { payload: string }).payload);
      else if (method === 'Inspector.targetCrashed') lose(sessionId);
      return true;
    },

    lost() {
      for (const session of pages.keys()) lose(session);
    },
  };
}
