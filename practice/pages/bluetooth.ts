/*
 * Gives the page's `navigator` a pretend wristband. Connecting and writing both go through one
 * request to the practice site, and a refusal there is felt as a lost connection.
 */
import type { Bluetooth } from '../../src/pages/libraries/pavlok/core.ts';
import { WRISTBANDS } from '../room/wristbands.ts';

/** A browser's Bluetooth with a practice wristband in range. It is there as long as the practice site takes what it feels. */
class Wristband extends EventTarget {
  name = WRISTBANDS[0]?.name ?? '';

  async reach(felt?: Iterable<number>) {
    // Connecting passes no bytes, so `felt` is left out and the body is `{}`. Writing the bytes 1
    // and 2 sends `{"felt":[1,2]}`.
    const body = JSON.stringify({ felt: felt && [...felt] });
    const headers = { 'content-type': 'application/json' };
    const { ok } = await fetch(`/wristbands/${this.name}`, { method: 'POST', headers, body });
    if (ok) return;
    // Listeners run before the pending call rejects.
    this.dispatchEvent(new Event('gattserverdisconnected'));
    throw new DOMException('GATT Server is disconnected.', 'NetworkError');
  }

  gatt = {
    connect: () => this.reach(),
    disconnect() {},
    getPrimaryService: async () => ({
      getCharacteristic: async () => ({ writeValueWithResponse: (bytes: Uint8Array) => this.reach(bytes) }),
    }),
  };
}

const bluetooth: Bluetooth = {
  async requestDevice() {
    if (navigator.userActivation.isActive) return new Wristband();
    throw new DOMException('Must be handling a user gesture to show a permission request.', 'SecurityError');
  },
};
Object.defineProperty(navigator, 'bluetooth', { value: bluetooth });
