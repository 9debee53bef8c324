import { batch, signal } from '@preact/signals';
import type { PavlokStatus } from '../../../../rules/devices/device-records.ts';
import { type Answer, ask, type Failure, whyUnread } from '../../saving/request.ts';
import { pcToast } from '../../ui/index.ts';

/** The streamer's Pavlok. The program has the line to it, and is asked every few seconds how it is. */

const PATH = '/api/pavlok';
const STATUS_MS = 3_000;
/** The program gives up sooner, and knows why. */
const CONNECT_LIMIT_MS = 40_000;
const PAIR_LIMIT_MS = 110_000;

/** What an answer doesn't tell stays as it was. */
export type Wristband = Pick<PavlokStatus, 'state' | 'name' | 'error'> &
  Partial<Pick<PavlokStatus, 'savedName' | 'pair' | 'pairError'>>;

export const wristbandNow = signal<Wristband>({ state: 'disconnected', name: '', error: '' });
/** In range, while none is remembered: the streamer knows their own. */
export const wristbandsInRange = signal<readonly { id: string; name: string }[]>([]);

export const isLinked = ({ state }: Wristband) => state === 'connected' || state === 'reconnecting';

/** A connect doesn't tell of the remembered wristband, and a failure of nothing else. */
export function applied(before: Wristband, { savedName, pair, pairError, ...news }: Wristband): Wristband {
  const registration = pair ? { pair, pairError: pairError ?? '' } : before.pair && before;
  return {
    ...news,
    error: inJapanese(news.error),
    savedName: savedName ?? before.savedName ?? '',
    ...(registration && { pair: registration.pair, pairError: registration.pairError ?? '' }),
  };
}

/** What the browser behind the program says in English, and what to do then. */
export function inJapanese(text: string): string {
  if (/cancelled the requestDevice|NotFoundError|No devices found/i.test(text)) {
    return 'Pavlok が見つかりませんでした。Pavlok のボタンを押して起こし、スマホの Pavlok アプリを閉じてから、もう一度押してください';
  }
  if (/Bluetooth adapter not available|Bluetooth is not available/i.test(text)) {
    return 'この PC の Bluetooth が使えません。Bluetooth をオンにしてください';
  }
  return text;
}

/** What only a technician would understand helps nobody here. */
export function whyWristbandFailed(answer: Failure): string {
  const { error } = answer.data;
  const text = answer.status !== 401 && typeof error === 'string' ? inJapanese(error) : '';
  return /\P{ASCII}/u.test(text) ? text : whyUnread(answer);
}

function take(answer: Answer<Partial<PavlokStatus>>) {
  const news = answer.ok ? answer.data : { error: whyWristbandFailed(answer) };
  wristbandNow.value = applied(wristbandNow.peek(), { state: 'disconnected', name: '', error: '', ...news });
}

export function followWristband(): void {
  const read = async () => {
    take(await ask<PavlokStatus>('GET', `${PATH}/status`));
    setTimeout(read, STATUS_MS);
  };
  void read();
}

interface Connected extends Partial<PavlokStatus> {
  needChoice?: boolean;
  devices?: readonly { id: string; name: string }[];
}

export async function pavlokConnect(deviceId = ''): Promise<void> {
  batch(() => {
    wristbandsInRange.value = [];
    wristbandNow.value = applied(wristbandNow.peek(), { state: 'connecting', name: '', error: '' });
  });
  const options = { body: deviceId ? { deviceId } : {}, limitMs: CONNECT_LIMIT_MS };
  const answer = await ask<Connected>('POST', `${PATH}/connect`, options);
  batch(() => {
    if (answer.ok && answer.data.needChoice) wristbandsInRange.value = answer.data.devices ?? [];
    take(answer);
  });
  const { state, error } = wristbandNow.peek();
  if (state !== 'connected' && error) pcToast(error);
}

/** Tells the streamer when it isn't done. */
async function order(path: string): Promise<boolean> {
  const answer = await ask('POST', `${PATH}/${path}`);
  if (!answer.ok) pcToast(whyWristbandFailed(answer));
  return answer.ok;
}

export async function pavlokForget(): Promise<void> {
  if (!(await order('forget'))) return;
  batch(() => {
    wristbandNow.value = { ...wristbandNow.peek(), savedName: '' };
    wristbandsInRange.value = [];
  });
  pcToast('覚えていた Pavlok を忘れました（つながっていれば切りました）。「Pavlokとつなぐ」で選び直してください');
}

/** Ends at once what is still to be felt. It stays remembered. */
export const pavlokDisconnect = () => order('disconnect');
export const pavlokTest = () => order('test');
export const pavlokBtSettings = () => order('bt-settings');

/** Whoever connects is registered at once. */
export async function pavlokPairNow(): Promise<void> {
  if (wristbandNow.peek().state !== 'connected') return pavlokConnect();
  wristbandNow.value = { ...wristbandNow.peek(), pair: 'pairing', pairError: '' };
  const answer = await ask<Partial<PavlokStatus>>('POST', `${PATH}/pair`, { limitMs: PAIR_LIMIT_MS });
  const { pair = 'failed', pairError = '' } = answer.ok ? answer.data : {};
  wristbandNow.value = { ...wristbandNow.peek(), pair, pairError };
}
