import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { afterEach, expect, test } from 'vitest';
import { cleanUp, testFolder } from '../../test/server.ts';
import { takeInstanceLock } from './instance-lock.ts';

/** A program that is started again while it saves its worlds. */
const ENDING = `
  const { takeInstanceLock } = await import(process.argv[1]);
  await takeInstanceLock(process.argv[2], [], (args) => {
    setTimeout(() => process.exit(args.length), 300);
    return false;
  });
  console.log('runs');
`;

afterEach(cleanUp);

test('a program that is started while the last one ends takes its place', async () => {
  const folder = testFolder();
  const last = spawn(process.execPath, ['-e', ENDING, new URL('instance-lock.ts', import.meta.url).href, folder]);
  const ended = once(last, 'exit');
  await once(last.stdout, 'data');
  expect(await takeInstanceLock(folder, ['link', 'ログイン'], () => true)).toBe(true);
  expect(await ended).toEqual([2, null]);
});
