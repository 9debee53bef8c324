import { type ReadonlySignal, signal } from '@preact/signals';
import { remember, remembered } from '../../saving/browser-storage.ts';

const STORED = 'qvr_fr_mag';

const magnet = signal(remembered(STORED) !== '0');
/** What is moved clicks into line: in all layouts on this phone. */
export const snaps: ReadonlySignal<boolean> = magnet;

export function toggleMagnet(): void {
  magnet.value = !magnet.peek();
  remember(STORED, magnet.peek() ? '1' : '0');
}
