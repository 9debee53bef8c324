import type { PavlokStatus } from '../../rules/devices/device-records.ts';
import type { SystemBluetooth } from '../desktop/bluetooth.ts';
import type { SavedDevice } from './saved-device.ts';

/** Whether Windows knows the wristband. It drops the line to one that it doesn't know after half a minute. */
export interface Registration {
  readonly state: Pick<PavlokStatus, 'pair' | 'pairError'>;
  /** Looks, and registers the remembered wristband if it may. One at a time. Never fails. */
  pavlokPairRun(mayPair: boolean): Promise<void>;
  /** Looks in the background when there is another wristband than the last time. */
  pavlokPairKick(): void;
}

interface RegistrationOptions {
  bluetooth: SystemBluetooth;
  pavlokSaved(): SavedDevice | null;
  onChange(): void;
}

const NOT_REGISTERED = 'Windows に登録できませんでした';

export function createRegistration({ bluetooth, pavlokSaved, onChange }: RegistrationOptions): Registration {
  let state: Registration['state'] = { pair: 'unknown', pairError: '' };
  let running: { mayPair: boolean; done: Promise<void> } | null = null;
  let lastLookedAt = '';

  function enter(pair: PavlokStatus['pair'], pairError = '') {
    if (pair === state.pair && pairError === state.pairError) return;
    state = { pair, pairError };
    onChange();
  }

  async function run(mayPair: boolean) {
    const { id = '' } = pavlokSaved() ?? {};
    lastLookedAt = id;
    const address = id.replace(/[:-]/g, '');
    if (!/^[0-9a-f]{12}$/i.test(address)) return enter('unknown');
    enter('checking');
    try {
      const isKnown = await bluetooth.isRegistered(address);
      if (isKnown) return enter('paired');
      if (!mayPair) return enter('unpaired');
      enter('pairing');
      if (await bluetooth.register(address)) return enter('paired');
    } catch (error) {
      console.warn('[wristband]', (error as Error).message);
      if (!mayPair) return enter('unknown');
    }
    enter('failed', NOT_REGISTERED);
  }

  return {
    get state() {
      return state;
    },
    async pavlokPairRun(mayPair) {
      while (running) {
        const { mayPair: paired, done } = running;
        await done;
        if (paired || !mayPair) return;
      }
      const done = run(mayPair).finally(() => {
        running = null;
      });
      running = { mayPair, done };
      await done;
    },
    pavlokPairKick() {
      const { id = '' } = pavlokSaved() ?? {};
      if (id !== lastLookedAt) void this.pavlokPairRun(false);
    },
  };
}
