import type { SystemBluetooth } from './bluetooth.ts';
import type { Desktop } from './desktop.ts';
import { linux } from './linux.ts';
import { windows } from './windows.ts';

/** What the operating system does for the program. It is asked through programs that come with it. */
export interface System {
  pickFolder: Desktop['pickFolder'];
  /** Opens an address in the user's own browser. */
  openOutside(address: string): Promise<unknown>;
  bluetooth: SystemBluetooth;
  /** From now on an address of the scheme `plumivo` starts this program, with the address as its last argument. */
  registerScheme(program: string[]): Promise<unknown>;
  /** Such a start gets a console window, and the rights of the browser rather than those of a program that runs. */
  linkStartsApart: boolean;
  /** Where the program that runs hears of later starts. It goes with its process, however that ends. */
  lockAddress(name: string): string;
}

export const system: System = process.platform === 'win32' ? windows : linux;
