import { execFile } from 'node:child_process';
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

export const windows: System = {
  async pickFolder({ title, defaultPath }) {
    const env = { ...process.env, DIALOG_TITLE: title, DIALOG_PATH: defaultPath };
    // Without `windowsHide`, which could hide the dialog too.
    const dialog = run('powershell.exe', ['-NoProfile', '-STA', '-Command', FOLDER_DIALOG], { env });
    dialog.child.stdin?.end(); // It may wait for the end of its input before it does anything.
    return (await dialog).stdout;
  },
  openOutside: (address) => run('rundll32.exe', ['url.dll,FileProtocolHandler', address]),
  registerScheme(program) {
    const key = 'HKCU\\Software\\Classes\\plumivo';
    const command = [...program, '%1'].map((part) => `"${part}"`).join(' ');
    return Promise.all([
      run('reg.exe', ['add', key, '/ve', '/d', 'URL:plumivo', '/f'], { windowsHide: true }),
      run('reg.exe', ['add', key, '/v', 'URL Protocol', '/f'], { windowsHide: true }),
      run('reg.exe', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', command, '/f'], { windowsHide: true }),
    ]);
  },
  lockAddress: (name) => `\\\\.\\pipe\\${name}`,
};
