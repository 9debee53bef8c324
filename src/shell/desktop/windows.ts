import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { isatty } from 'node:tty';
import { promisify } from 'node:util';
import type { System } from './system.ts';

const run = promisify(execFile);

/** What is said in it comes through the environment: as a part of the script it could change what the script does. */
const FOLDER_DIALOG = `
  [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
  Add-Type -AssemblyName System.Windows.Forms
  $dialog = New-Object Windows.Forms.FolderBrowserDialog
  $dialog.Description = $env:DIALOG_TITLE
  $dialog.SelectedPath = $env:DIALOG_PATH
  $inFront = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
  if ($dialog.ShowDialog($inFront) -eq 'OK') { [Console]::Write($dialog.SelectedPath) }
`;

const PAIRING_LIMIT_MS = 90_000;

async function pairDevice(address: string, order: 'check' | 'pair'): Promise<string> {
  const script = join(import.meta.dirname, 'pair-device.ps1');
  const args = ['-NoProfile', '-ExecutionPolicy', 'Bypass', '-File', script, address, order];
  const running = run('powershell.exe', args, { windowsHide: true, timeout: PAIRING_LIMIT_MS });
  running.child.stdin?.end();
  return (await running).stdout.trim();
}

export const windows: System = {
  async pickFolder({ title, defaultPath }) {
    const env = { ...process.env, DIALOG_TITLE: title, DIALOG_PATH: defaultPath };
    // It gets a console window where this program has none. In a terminal it would hide the streamer's own.
    const hideConsole = isatty(0) ? [] : ['-WindowStyle', 'Hidden'];
    // Without `windowsHide`, which could hide the dialog too.
    const dialog = run('powershell.exe', [...hideConsole, '-NoProfile', '-STA', '-Command', FOLDER_DIALOG], { env });
    dialog.child.stdin?.end(); // It may wait for the end of its input before it does anything.
    return (await dialog).stdout;
  },
  openOutside: (address) => run('rundll32.exe', ['url.dll,FileProtocolHandler', address]),
  bluetooth: {
    openSettings: () =>
      run('powershell.exe', ['-NoProfile', '-Command', 'Start-Process ms-settings:bluetooth'], { windowsHide: true }),
    async isRegistered(address) {
      const found = await pairDevice(address, 'check');
      return found === 'paired';
    },
    async register(address) {
      const found = await pairDevice(address, 'pair');
      if (found !== 'paired') console.warn('[wristband] Windows does not register it:', found);
      return found === 'paired';
    },
  },
  registerScheme(program) {
    const key = 'HKCU\\Software\\Classes\\plumivo';
    const command = [...program, '%1'].map((part) => `"${part}"`).join(' ');
    return Promise.all([
      run('reg.exe', ['add', key, '/ve', '/d', 'URL:plumivo', '/f'], { windowsHide: true }),
      run('reg.exe', ['add', key, '/v', 'URL Protocol', '/f'], { windowsHide: true }),
      run('reg.exe', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', command, '/f'], { windowsHide: true }),
    ]);
  },
  linkStartsApart: true,
  lockAddress: (name) => `\\\\.\\pipe\\${name}`,
};
