import { execFileSync } from 'node:child_process';

/** Who runs a single test doesn't come by way of npm, and would test the pages as they were built last. */
export default () => execFileSync(process.execPath, ['scripts/setup.mjs', '--browser'], { stdio: 'inherit' });
