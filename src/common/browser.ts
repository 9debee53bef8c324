import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * The Chrome, Edge or Chromium that this machine has. The program's window is one, and the tests drive one.
 * `QVR_BROWSER`, the path of the program file, goes before all that is found.
 */
export function findBrowser(): string | undefined {
  return [process.env.QVR_BROWSER ?? '', ...usualPlaces(process.env)].find((file) => existsSync(file));
}

function usualPlaces(env: NodeJS.ProcessEnv): string[] {
  const inEach = (folders: (string | undefined)[], files: string[]) =>
    files.flatMap((file) => folders.map((folder) => (folder ? join(folder, file) : '')));

  if (process.platform === 'win32') {
    return inEach(
      [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA],
      [
        'Google/Chrome/Application/chrome.exe',
        'Microsoft/Edge/Application/msedge.exe',
        'Chromium/Application/chrome.exe',
      ],
    );
  }
  if (process.platform === 'darwin') {
    return inEach(
      ['/Applications', join(env.HOME ?? '', 'Applications')],
      ['Google Chrome', 'Microsoft Edge', 'Chromium'].map((name) => `${name}.app/Contents/MacOS/${name}`),
    );
  }
  return inEach((env.PATH ?? '').split(delimiter), [
    'google-chrome',
    'google-chrome-stable',
    'microsoft-edge',
    'microsoft-edge-stable',
    'chromium',
    'chromium-browser',
  ]);
}
