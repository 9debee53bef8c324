/**
 * Makes a clone ready to run: packages, pages and, with `--browser`, a browser for the tests. It stands before every
 * npm command, so the machine's own Node, however old, must understand it, and it must cost nothing when all is there.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

installPackages();
if (!process.features.typescript) {
  // Only the first time: from then on npm finds the installed Node before the machine's own.
  const node = join('node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node');
  process.exit(spawnSync(node, process.argv.slice(1), { stdio: 'inherit' }).status ?? 1);
}
await Promise.all([providePages(), provideLanguages()]);
if (process.argv.includes('--browser')) await provideBrowser();

function installPackages() {
  // The lock file as it was when the last install finished. Without it, what lies in node_modules may be half done.
  const finished = 'node_modules/.installed-lock.json';
  const lock = readFileSync('package-lock.json', 'utf8');
  const isUpdate = existsSync(finished);
  if (isUpdate && readFileSync(finished, 'utf8') === lock) return;

  console.log('Installing packages. The first time this can take some minutes.');
  rmSync(finished, { force: true });
  run(`npm ${isUpdate ? 'install --no-save' : 'ci'} --include=dev --loglevel=error`);
  writeFileSync(finished, lock);
}

/** Builds the browser code when a source is newer than what was built last. */
async function providePages() {
  // Written last, so that with it all files are there.
  if (isNewest('public/versions.json', 'src/pages', 'src/rules', 'src/common', 'scripts')) return;

  const { buildPages } = await import('./build-pages.ts');
  await buildPages().catch(() => process.exit(1)); // It has said what is wrong.
}

async function provideLanguages() {
  if (isNewest('public/i18n/en-screen.js', 'src/languages', 'scripts')) return;

  const { buildLanguages } = await import('./build-languages.ts');
  buildLanguages();
}

function isNewest(file, ...folders) {
  const sources = folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true }).map((name) => join(folder, name)),
  );
  return modified(file) > Math.max(...['node_modules/.installed-lock.json', ...sources].map(modified));
}

function modified(file) {
  return statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

async function provideBrowser() {
  const { findBrowser } = await import('../src/common/browser.ts');
  const { HEADLESS_SHELL } = await import('../test/headless-shell.ts');
  if (process.env.QVR_BROWSER && findBrowser()) return;

  const isDebian = existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));
  if (isDebian && process.getuid() === 0 && !(findBrowser() && existsSync(HEADLESS_SHELL))) {
    console.log("Installing Debian's chromium for the tests.");
    process.env.DEBIAN_FRONTEND = 'noninteractive';
    const isNeeded = !findBrowser();
    const install = 'apt-get install -y --no-install-recommends chromium';
    run('apt-get update 2>&1', isNeeded);
    if (isNeeded) run(`${install} fonts-noto-cjk fonts-noto-color-emoji 2>&1`);
    // Without it the tests run, too, only slower.
    run(`${install} chromium-headless-shell 2>&1`, false);
  }
  if (findBrowser()) return;
  console.error(
    'The tests need a browser. Install Google Chrome, Microsoft Edge or Chromium, or set QVR_BROWSER to the path of one.',
  );
  process.exit(1);
}

/**
 * Runs a fixed command, which on Windows only a shell can start. What it prints is shown when it fails, and without what is
 * needed nothing goes on.
 */
function run(command, isNeeded = true) {
  const { status, stdout } = spawnSync(command, {
    shell: true,
    stdio: ['ignore', 'pipe', 'inherit'],
    maxBuffer: Number.POSITIVE_INFINITY,
  });
  if (status === 0) return;
  process.stdout.write(stdout);
  console.error(`This failed: ${command}`);
  if (isNeeded) process.exit(1);
}
