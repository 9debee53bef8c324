import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { rename, replaceLargeFile } from '../../common/write-file.ts';

/** The wristband that was connected last. */
export interface SavedDevice {
  /** As the browser names it: its Bluetooth address. */
  id: string;
  name: string;
}

export function createSavedDevice(userDataDir: string) {
  const path = join(userDataDir, 'pavlok-device.json');
  const keptFor = (member: string) => join(userDataDir, `pavlok-device.${member}.json`);
  return {
    read(): SavedDevice | null {
      try {
        const { id, name } = Object(JSON.parse(readFileSync(path, 'utf8')));
        return typeof id === 'string' && id ? { id, name: typeof name === 'string' ? name : '' } : null;
      } catch {
        return null;
      }
    },
    write: (device: SavedDevice) => replaceLargeFile(path, JSON.stringify(device)),
    remove: () => rmSync(path, { force: true }),
    /** Puts the former member's away, and brings back what the new one had. */
    turnToMember(former: string, now: string) {
      if (existsSync(path)) rename(path, keptFor(former));
      if (existsSync(keptFor(now))) rename(keptFor(now), path);
    },
  };
}
