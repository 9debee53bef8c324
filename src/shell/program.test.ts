import { execFile } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { afterEach, expect, test, vi } from 'vitest';
import { cleanUp, testFolder } from '../../test/server.ts';
import { createSignIn } from './sign-in.ts';

const module = (file: string) => JSON.stringify(new URL(file, import.meta.url).href);

/** Begins with a sign-in each time, as practice does. It only notes its arguments once it would become the program. */
const STARTED = `
  import { writeFileSync } from 'node:fs';
  import { system } from ${module('desktop/system.ts')};
  import { runProgram } from ${module('program.ts')};
  const userDataDir = import.meta.dirname;
  system.linkStartsApart = true;
  system.lockAddress = () => {
    writeFileSync(userDataDir + '/started', JSON.stringify(process.argv));
    process.exit();
  };
  const args = [...process.argv.slice(2), 'plumivo://auth?token=practice'];
  await runProgram({ serverUrl: 'http://127.0.0.1:9', userDataDir, args });
`;

/** As Electron runs its file, up to the moment in which it would become the program. */
const AS_ELECTRON = `
  import { registerHooks } from 'node:module';
  import { system } from ${module('desktop/system.ts')};
  const electron = { url: 'data:text/javascript,export const app = { on() {} };', shortCircuit: true };
  registerHooks({ resolve: (name, context, next) => (name === 'electron' ? electron : next(name, context)) });
  process.argv[1] = 'src/shell/electron.js';
  system.lockAddress = () => {
    console.log(process.argv[1]);
    process.exit();
  };
`;

afterEach(cleanUp);

test('a link whose console window would end the program signs in, and starts it anew once, without the token', async () => {
  const folder = testFolder();
  const file = join(folder, 'start.mjs');
  writeFileSync(file, STARTED);
  const { stdout, stderr } = await promisify(execFile)(process.execPath, [file, 'plumivo://auth?token=secret'], {
    timeout: 15_000,
  });
  expect(stdout + stderr).not.toContain('secret');
  expect(createSignIn(folder).account().token).toBe('secret');
  const started = () => JSON.parse(readFileSync(join(folder, 'started'), 'utf8'));
  await vi.waitFor(() => expect(started()).toEqual([process.execPath, file]), 15_000);
});

test('in Electron too, sign-in links lead to the program from wherever they are opened', async () => {
  const folder = testFolder();
  const file = join(folder, 'as-electron.mjs');
  writeFileSync(file, AS_ELECTRON);
  const program = join(import.meta.dirname, 'electron.js');
  const { stdout } = await promisify(execFile)(process.execPath, ['--import', pathToFileURL(file).href, program], {
    env: { ...process.env, USER_DATA: folder },
    timeout: 15_000,
  });
  expect(stdout.trim()).toBe(program);
});
