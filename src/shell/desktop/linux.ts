import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { System } from './system.ts';

const run = promisify(execFile);

export const linux: System = {
  async pickFolder({ title, defaultPath }) {
    const args = ['--file-selection', '--directory', `--title=${title}`];
    if (defaultPath) args.push(`--filename=${defaultPath}/`);
    return (await run('zenity', args)).stdout.replace(/\n$/, '');
  },
  async openOutside(address) {
    // It may turn into the user's browser, which stays when the program ends.
    const opener = spawn('xdg-open', [address], { detached: true, stdio: 'ignore' });
    opener.unref();
    const [code] = await once(opener, 'exit');
    if (code) throw new Error(`xdg-open: ${code}`);
  },
  bluetooth: {
    openSettings: () => Promise.reject(new Error('each desktop has its own')),
    isRegistered: async () => true,
    register: async () => false,
  },
  async registerScheme(program) {
    const applications = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications');
    mkdirSync(applications, { recursive: true });
    const entry = [
      '[Desktop Entry]',
      'Type=Application',
      'Name=Plumivo Live Works',
      `Exec=${program.map(quote).join(' ')} %u`,
      'MimeType=x-scheme-handler/plumivo;',
      'NoDisplay=true',
    ];
    writeFileSync(join(applications, 'plumivo.desktop'), `${entry.join('\n')}\n`);
    return run('xdg-mime', ['default', 'plumivo.desktop', 'x-scheme-handler/plumivo']);
  },
  linkStartsApart: false,
  // A socket without a file.
  lockAddress: (name) => `\0${name}`,
};

function quote(part: string): string {
  // Some openers don't know quotes.
  if (/^[\w./-]+$/.test(part)) return part;
  const inQuotes = part.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%');
  return `"${inQuotes.replaceAll('\\', '\\\\')}"`;
}
