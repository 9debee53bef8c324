import { type Bluetooth, createPavlokCore } from './pavlok/core.ts';

/** `PavlokCore` of a page. */
const { bluetooth } = navigator as Navigator & { bluetooth?: Bluetooth };
Object.assign(window, { PavlokCore: createPavlokCore(bluetooth) });
