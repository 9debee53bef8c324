/**
 * Two wristbands behind the browser's own imitation of Bluetooth. As `QVR_BROWSER`, the file that `browserWithWristbands`
 * writes starts this in place of a browser without windows, and the browser behind it: the program asks that one for
 * devices as ever, and finds them.
 */
import { spawn } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { Socket } from 'node:net';
import { join } from 'node:path';
import { findBrowser } from '../../src/common/browser.ts';
import { writeLauncher } from '../launcher.ts';
import { tellRoom } from './tell.ts';
import { feltOf, WRISTBANDS } from './wristbands.ts';

const SERVICE = '156e1000-a300-4fea-897b-86f698d74461';
/** By the last digits of its address, what is written there. */
const CHARACTERISTICS = ['00001001', '00001002', '00001003'].map((start) => `${start}-0000-1000-8000-00805f9b34fb`);
/** The program's own orders have smaller numbers. */
const OWN_IDS = 1_000_000_000;

interface Message {
  id?: number;
  method?: string;
  params?: Record<string, never>;
  result?: Record<string, string>;
}

/** Gives the file. Each stimulus is told to the address `tellAt`. */
export function browserWithWristbands(folder: string, tellAt: string): string {
  const file = join(folder, 'browser-with-wristbands');
  const browser = findBrowser() ?? '';
  const imitation = [process.execPath, import.meta.filename, tellAt, browser];
  if (process.platform === 'win32') {
    // There only tests have the wristbands, and they need no window.
    writeLauncher(file, imitation);
    return file;
  }
  const script = [
    '#!/bin/sh',
    `case "$*" in *--headless*) exec ${imitation.map((word) => `'${word}'`).join(' ')} "$@";; esac`,
    `exec '${browser}' "$@"`,
  ];
  writeFileSync(file, `${script.join('\n')}\n`, { mode: 0o755 });
  return file;
}

function run() {
  const [, , tellAt = '', browser = '', ...args] = process.argv;
  process.env.PRACTICE_ROOM = tellAt;
  const child = spawn(browser, args, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const program = { orders: new Socket({ fd: 3 }), reports: new Socket({ fd: 4 }) };
  const [orders, reports] = [child.stdio[3], child.stdio[4]] as [Socket, Socket];
  for (const pipe of [orders, reports, program.orders, program.reports]) pipe.on('error', () => {});
  const waiting = new Map<number, (result: Record<string, string>) => void>();
  let lastId = OWN_IDS;

  const send = (method: string, params: object) =>
    new Promise<Record<string, string>>((resolve) => {
      lastId += 1;
      waiting.set(lastId, resolve);
      orders.write(`${JSON.stringify({ id: lastId, method, params })}\0`);
    });

  eachMessage(reports, (text) => {
    const message: Message = JSON.parse(text);
    const { id = 0, method = '', params = {}, result = {} } = message;
    if (id > OWN_IDS) waiting.get(id)?.(result);
    else if (method.startsWith('BluetoothEmulation.')) answer(method, params);
    else program.reports.write(`${JSON.stringify(withNames(message))}\0`);
  });
  const isReady = setUp();
  eachMessage(program.orders, async (text) => {
    await isReady;
    orders.write(`${text}\0`);
  });
  program.orders.on('end', () => child.kill());
  child.on('exit', () => process.exit());

  const names = new Map<string, { wristband: string; characteristic: number }>();

  async function setUp() {
    await send('BluetoothEmulation.enable', { state: 'powered-on', leSupported: true });
    for (const { address, name } of WRISTBANDS) {
      const known = { manufacturerData: [], knownServiceUuids: [SERVICE] };
      await send('BluetoothEmulation.simulatePreconnectedPeripheral', { address, name, ...known });
      const { serviceId } = await send('BluetoothEmulation.addService', { address, serviceUuid: SERVICE });
      for (const [characteristic, characteristicUuid] of CHARACTERISTICS.entries()) {
        const added = { serviceId, characteristicUuid, properties: { write: true } };
        const { characteristicId = '' } = await send('BluetoothEmulation.addCharacteristic', added);
        names.set(characteristicId, { wristband: name, characteristic });
      }
    }
  }

  function answer(method: string, { address, type, characteristicId, data }: Record<string, string>) {
    if (method === 'BluetoothEmulation.gattOperationReceived') {
      void send('BluetoothEmulation.simulateGATTOperationResponse', { address, type, code: 0 });
    } else if (characteristicId) {
      void send('BluetoothEmulation.simulateCharacteristicOperationResponse', { characteristicId, type, code: 0 });
      const felt = names.get(characteristicId);
      if (felt && data) void tellRoom(felt.wristband, feltOf(Buffer.from(data, 'base64')));
    }
  }
}

/** The imitated devices have none in the list that a real one's name stands in. */
function withNames(message: Message): Message {
  const { method, params } = message;
  if (method !== 'DeviceAccess.deviceRequestPrompted') return message;
  const { devices } = params as unknown as { devices: { id: string }[] };
  const named = devices.map(({ id }) => ({ id, name: WRISTBANDS.find(({ address }) => address === id)?.name ?? '' }));
  return { ...message, params: { ...params, devices: named as never } };
}

function eachMessage(pipe: Socket, take: (text: string) => void) {
  let unfinished = '';
  pipe.setEncoding('utf8').on('data', (text: string) => {
    const messages = (unfinished + text).split('\0');
    unfinished = messages.pop() ?? '';
    for (const message of messages) take(message);
  });
}

if (import.meta.main) run();
