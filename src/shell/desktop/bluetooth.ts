import type { HiddenPage, HiddenPageOptions } from './desktop.ts';

export interface Bluetooth extends SystemBluetooth {
  /** Opens a page that nobody sees and that may ask for devices. It belongs to no window. */
  openPage(options: BluetoothPageOptions): Promise<HiddenPage>;
}

export interface SystemBluetooth {
  /** Shows the system's own settings. Fails where it has none. */
  openSettings(): Promise<unknown>;
  /** Whether the line to the device with this address lasts. Windows drops those that it doesn't know. */
  isRegistered(address: string): Promise<boolean>;
  /** False when the device is away or refuses. */
  register(address: string): Promise<boolean>;
}

export interface BluetoothPageOptions extends HiddenPageOptions {
  /** The page asks for a device. Comes again with each further one in range, until `choose` has been called. */
  onDevices(devices: readonly BluetoothDevice[], choose: ChooseDevice): void;
}

/** `null`: none of them. */
export type ChooseDevice = (id: string | null) => void;

export interface BluetoothDevice {
  /** Its address. */
  id: string;
  name: string;
}
