import { ChildProcess } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import { rename } from '../src/common/write-file.ts';

/**
 * Writes a program file that starts another program, with these words before its own. Elsewhere it is a script; Windows
 * can't start one, so there each process that has loaded this file starts the other program itself.
 */
export function writeLauncher(file: string, command: readonly string[]): void {
  const script = `#!/bin/sh\nexec ${command.map((word) => `'${word}'`).join(' ')} "$@"\n`;
  const text = process.platform === 'win32' ? JSON.stringify(command) : script;
  if (existsSync(file) && readFileSync(file, 'utf8') === text) return;
  // Tests run side by side: each finds none or a whole one.
  const draft = `${file}.${process.pid}`;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(draft, text, { mode: 0o755 });
  rename(draft, file);
}

/** No launcher is as large, and every real program is larger. */
const LARGEST = 4_000;

/** Null for a program that Windows can start. */
function readLauncher(program: string): string[] | null {
  const folders = isAbsolute(program) ? [''] : (process.env.PATH ?? '').split(delimiter);
  const places = folders.map((folder) => join(folder, program));
  const file = places.find((place) => existsSync(`${place}.exe`) || existsSync(place));
  if (!file || existsSync(`${file}.exe`) || statSync(file).size > LARGEST) return null;
  const text = readFileSync(file, 'utf8');
  return text.startsWith('["') ? JSON.parse(text) : null;
}

/** What every way to start a program comes to. */
interface Starter {
  spawn(start: { file: string; args: string[] }): number;
}

if (process.platform === 'win32') {
  const starter = ChildProcess.prototype as unknown as Starter;
  const { spawn } = starter;
  starter.spawn = function (start) {
    const command = readLauncher(start.file);
    const led = command && { ...start, file: command[0] ?? '', args: [...command, ...start.args.slice(1)] };
    return spawn.call(this, led ?? start);
  };
}
