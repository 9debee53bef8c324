/** Covers as a real browser shows them. */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, expect, test, vi } from 'vitest';
import { inPage, usePractice } from '../../../test/browser.ts';
import { headlessBrowser } from '../../../test/headless-browser.ts';
import { cleanUp, testFolder } from '../../../test/server.ts';
import { createBrowserDesktop } from '../desktop/browser-desktop.ts';
import { createCaptcha } from './captcha.ts';

const windows = usePractice(async () => ({ url: 'http://localhost', close() {} }));

afterEach(async () => {
  vi.unstubAllEnvs();
  await cleanUp();
});

test('the mosaic shows the screen in blocks, and ends when it can’t see it', async () => {
  const address = pathToFileURL(join(import.meta.dirname, '..', '..', '..', 'views', 'mosaic.html')).href;
  const said: string[] = [];
  const show = (block: string, screen: string) =>
    windows.open(`${address}?block=${block}`, {
      width: 500,
      height: 300,
      async before(page) {
        page.on('console', (message) => said.push(message.text()));
        await page.addInitScript(`navigator.mediaDevices.getDisplayMedia = async () => { ${screen} };`);
      },
    });
  const page = await show(
    '24',
    `const screen = Object.assign(document.createElement('canvas'), { width: 1000, height: 600 });
     const picture = screen.getContext('2d');
     setInterval(() => { picture.fillStyle = 'red'; picture.fillRect(0, 0, 1000, 600); }, 20);
     return screen.captureStream(30);`,
  );
  await expect.poll(() => said).toEqual(['qvr-mosaic-ready']);
  const seen = `(({ width, height }) => [width, height])(document.querySelector('canvas'))`;
  expect(await inPage(page, seen)).toEqual([21, 13]);
  expect(await inPage(page, 'picture.getImageData(10, 6, 1, 1).data[0]')).toBeGreaterThan(240);

  await show('24', 'throw new Error();');
  await expect.poll(() => said).toEqual(['qvr-mosaic-ready', 'qvr-mosaic-close']);
});

async function machine() {
  const folder = testFolder();
  const browser = await headlessBrowser(folder);
  vi.stubEnv('QVR_BROWSER', browser.file);
  vi.stubEnv('TMPDIR', folder);
  return { browser, covers: createBrowserDesktop(folder).covers };
}

test('a browser shows the captcha and tells what happens in it; a mosaic it can’t show', async () => {
  const { browser, covers } = await machine();
  const heard = vi.fn();
  const failed = vi.fn();
  const options = {
    address: `data:text/html,<script>console.log('qvr-captcha-close')</script>`,
    takesInput: true,
    onMessage: heard,
    onEscape: () => heard('Escape'),
    onFailed: failed,
    onClosed: () => heard('closed'),
  };
  const cover = await covers.open(options);
  await expect.poll(() => heard.mock.calls).toEqual([['qvr-captcha-close']]);
  await (await browser.page()).keyboard.press('Escape');
  await expect.poll(() => heard.mock.calls.at(-1)).toEqual(['Escape']);
  cover.close();
  await expect.poll(() => heard.mock.calls.at(-1)).toEqual(['closed']);

  const broken = await covers.open({ ...options, address: 'http://127.0.0.1:1/' });
  await expect.poll(() => failed.mock.calls).not.toEqual([]);
  broken.close();
  await expect.poll(() => heard.mock.calls.at(-1)).toEqual(['closed']);
  await expect(covers.open({ ...options, takesInput: false })).rejects.toThrow('録画にも写ります');
});

test('a captcha that hangs, and hears no Escape any more, goes away by itself', async () => {
  const { covers } = await machine();
  const said = vi.fn();
  const captcha = createCaptcha(covers, said);
  const page = createServer((_request, response) => response.end('<script>for (;;);</script>'));
  await once(page.listen(0, '127.0.0.1'), 'listening');
  captcha.captchaOpen(`http://127.0.0.1:${(page.address() as AddressInfo).port}`, 40);
  await vi.waitFor(() => expect(said).toHaveBeenCalledWith('Captchaを表示できません（the page hangs）'), 19_000);
  page.close();
});
