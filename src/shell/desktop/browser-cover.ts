import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { discard } from '../../common/write-file.ts';
import { startBrowser } from './browser-pipe.ts';
import type { Cover, CoverOptions } from './cover.ts';

type BrowserEvent =
  | { method: 'Target.targetCreated'; params: { targetInfo: { targetId: string } } }
  | { method: 'Target.targetDestroyed' | 'Inspector.targetCrashed'; params: object }
  | { method: 'Page.frameNavigated'; params: { frame: { unreachableUrl?: string } } }
  | { method: 'Runtime.consoleAPICalled'; params: { args: { value?: unknown }[] } }
  | { method: 'Runtime.bindingCalled'; params: { payload: string } };

const GUARD = 'guard';
/** A busy computer may need seconds for a page. After so many without an answer it hangs, and hears no Escape. */
const PATIENCE_SEC = 5;
/** A window that opens takes the focus more than once. And the browser offers to translate a page, above its text. */
const WATCH = `
  addEventListener('keydown', ({ key }) => key === 'Escape' && tellShell('escape'), true);
  if (self === top) setInterval(() => document.hasFocus() || tellShell('behind'), 500);
  addEventListener('DOMContentLoaded', () => {
    document.head.insertAdjacentHTML('beforeend', '<meta name="google" content="notranslate">');
  });
`;

/** A whole-screen page in a browser of its own. What lies below can't be seen through it, and recordings have it too. */
export async function openBrowserCover(file: string, options: CoverOptions): Promise<Cover> {
  // The browser of the last cover may still be on its way out, and holds its own.
  const profile = await mkdtemp(join(tmpdir(), 'plumivo-cover-'));
  let session: string | undefined;
  let asking: NodeJS.Timeout | undefined;
  const browser = startBrowser({
    file,
    args: [
      '--kiosk',
      // Dark from the first moment.
      '--app=data:text/html,<body bgcolor=black>',
      `--user-data-dir=${profile}`,
      '--no-first-run',
      '--no-default-browser-check',
      '--autoplay-policy=no-user-gesture-required',
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ],
    onEvent: (event) => onEvent(event as BrowserEvent),
    onEnded() {
      clearInterval(asking);
      options.onClosed();
      void discard(profile);
    },
  });
  const tellPage = (method: string, params?: object) => browser.send<{ errorText?: string }>(method, params, session);

  async function takeOver(targetId: string) {
    const attached = await browser.send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true });
    session = attached.sessionId;
    tellPage('Page.enable');
    tellPage('Runtime.enable');
    tellPage('Runtime.addBinding', { name: 'tellShell', executionContextName: GUARD });
    // Pages that count on a game behind them have light text.
    tellPage('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 1 } });
    // The first page may not be there yet: without an answer, the next one would come without this.
    await tellPage('Page.addScriptToEvaluateOnNewDocument', { source: WATCH, worldName: GUARD });
    askWhetherItHangs();
    const { errorText } = await tellPage('Page.navigate', { url: options.address });
    if (errorText) options.onFailed(errorText);
  }

  function askWhetherItHangs() {
    let silentSec = 0;
    const heard = () => {
      silentSec = 0;
    };
    asking = setInterval(() => {
      silentSec += 1;
      if (silentSec > PATIENCE_SEC) options.onFailed('the page hangs');
      tellPage('Runtime.evaluate', { expression: '0' }).then(heard, heard);
    }, 1000);
  }

  function onEvent({ method, params }: BrowserEvent) {
    switch (method) {
      case 'Target.targetCreated':
        if (!session) takeOver(params.targetInfo.targetId).catch(() => {});
        break;
      case 'Target.targetDestroyed':
        browser.end();
        break;
      case 'Inspector.targetCrashed':
        options.onFailed('the page has crashed');
        break;
      case 'Page.frameNavigated':
        if (params.frame.unreachableUrl) options.onFailed(params.frame.unreachableUrl);
        break;
      case 'Runtime.consoleAPICalled':
        options.onMessage(String(params.args[0]?.value));
        break;
      case 'Runtime.bindingCalled':
        if (params.payload === 'escape') options.onEscape();
        else tellPage('Page.bringToFront');
    }
  }

  browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  return { close: () => browser.end() };
}
