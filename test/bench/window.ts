import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { signInAddress } from '../../practice/site/account/sign-in-page.ts';
import { startPracticeSite } from '../../practice/site.ts';
import { headlessBrowser } from '../headless-browser.ts';
import { cleanUp, freePort, startTestServer, testFolder } from '../server.ts';
import { type Figure, inTurn } from './figure.ts';

const PROGRAM = JSON.stringify(join(import.meta.dirname, '../../src/shell/program.ts'));

/** What the streamer waits for after a double click, beside the browser that opens the page of a running server. */
export async function measureWindow(): Promise<Figure[]> {
  const userData = testFolder();
  const profile = testFolder();
  const browser = await headlessBrowser(testFolder());
  const url = `http://localhost:${await freePort()}`;
  const site = await startPracticeSite({ token: 'bench' });
  const env = {
    ...process.env,
    QVR_PORT: new URL(url).port,
    QVR_SITE_URL: site.url,
    QVR_BROWSER: browser.file,
    XDG_DATA_HOME: userData,
    XDG_CONFIG_HOME: userData,
  };
  const start = { serverUrl: url, userDataDir: userData, args: [signInAddress('bench')] };
  const shell = `
    require('node:module').enableCompileCache('${userData}/compile-cache');
    import(${PROGRAM}).then(({ runProgram }) => runProgram(${JSON.stringify(start)}));`;
  const server = await startTestServer();

  async function timeToPaint(child: ChildProcess, address: string): Promise<number> {
    const began = Date.now();
    const page = await browser.page();
    await page.waitForURL(address);
    const painted = await page.waitForFunction(`{
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      paint && performance.timeOrigin + paint.startTime;
    }`);
    const took = Number(await painted.jsonValue()) - began;
    child.kill();
    await once(child, 'exit');
    return took;
  }
  const ours = () => timeToPaint(spawn(process.execPath, ['-e', shell], { env, stdio: 'ignore' }), url);
  const bare = () =>
    timeToPaint(spawn(browser.file, [`--app=${server.url}`, `--user-data-dir=${profile}`, '--no-sandbox']), server.url);

  // The streamer has started it before: data, profile and compile caches are there.
  await inTurn(1, ours, bare);
  const costs = await inTurn(7, ours, bare);
  await server.stop();
  await cleanUp();
  await site.close();
  return [{ name: 'Program start to painted page', unit: 'ms', ...costs, aim: 1.5 }];
}
