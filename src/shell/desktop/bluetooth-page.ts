import type { Bluetooth } from './bluetooth.ts';
import { startBrowser } from './browser-pipe.ts';
import { createHiddenPages } from './hidden-pages.ts';

/**
 * A browser lets only the page in front of a window ask for devices, and shows its list of them there. So this page has a
 * browser of its own, without windows, and the shell chooses.
 */
export async function openBluetoothPage(
  file: string,
  profile: string,
  options: Parameters<Bluetooth['openPage']>[0],
): ReturnType<Bluetooth['openPage']> {
  const browser = startBrowser({
    file,
    args: [
      '--headless=new',
      `--user-data-dir=${profile}`,
      '--no-first-run',
      '--no-default-browser-check',
      // A page that comes to the front later would close the question for a device.
      '--no-startup-window',
      // On Linux it is switched off by default.
      '--enable-blink-features=WebBluetooth',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    onEvent: (event) => pages.take(event),
    onEnded: () => pages.lost(),
  });
  const pages = createHiddenPages(browser, { isInFront: true });
  const onLost = () => {
    browser.end();
    options.onLost();
  };
  const page = await pages.open({ ...options, onLost }).catch((error) => {
    browser.end();
    throw error;
  });
  return {
    send: page.send,
    close() {
      page.close();
      browser.end();
    },
  };
}
