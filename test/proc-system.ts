import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { basename } from 'node:path';
import { practiceJava } from '../practice/minecraft/java.ts';
import { type ProcessSystem, processSystem } from '../src/server/minecraft/servers/system.ts';

/**
 * What only Windows tells of ports and processes, read from /proc: so the clean-up of left-over servers meets real ones. `host` is the address that the test's servers listen on, for all have the same ports.
 */
export function procSystem(host: string): ProcessSystem {
  const address = Buffer.from(host.split('.').map(Number)).readUInt32LE().toString(16).padStart(8, '0').toUpperCase();
  return {
    ...processSystem,

    async portOwner(port) {
      const place = `${address}:${port.toString(16).toUpperCase().padStart(4, '0')}`;
      const sockets = readFileSync('/proc/net/tcp', 'utf8')
        .split('\n')
        .map((line) => line.trim().split(/\s+/));
      const inode = sockets.find(([, local, , state]) => local === place && state === '0A')?.[9];
      if (!inode) return null;
      const pids = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
      return Number(pids.find((pid) => openFiles(pid).includes(`socket:[${inode}]`)) ?? 0) || null;
    },

    async fingerprint(pid) {
      try {
        const words = readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
        const exe = readlinkSync(`/proc/${pid}/exe`);
        // The launcher of the practice server has become Node.
        const isGame = words[1]?.endsWith('practice/minecraft/server.ts');
        return { executablePath: isGame ? practiceJava() : exe, commandLine: words.join(' '), name: basename(exe) };
      } catch {
        return null;
      }
    },
  };
}

function openFiles(pid: string): string[] {
  try {
    return readdirSync(`/proc/${pid}/fd`).map((file) => readlinkSync(`/proc/${pid}/fd/${file}`));
  } catch {
    return []; // It has ended, or it is somebody else's.
  }
}
