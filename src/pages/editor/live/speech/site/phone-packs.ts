import { signal } from '@preact/signals';
import { callPhone } from '../../../site/phone-app/index.ts';
import { ttsMsg } from '../messages.ts';
import type { PhoneStatus, PhoneVoice } from './phone-voices.ts';

/** The voices of the phone's app, each in a pack that is fetched when it is wanted. */

const WATCH_MS = 1500;

/** Null until the app has said it. */
export const phoneVoices = signal<readonly PhoneVoice[] | null>(null);
export const phoneStatus = signal<PhoneStatus | null>(null);

export const callReader = <Answer>(method: string, options?: object) => callPhone<Answer>('BgAudio', method, options);

export const phoneVoice = (id: number | undefined) => phoneVoices.value?.find((voice) => voice.id === Number(id ?? 0));
export const hasPack = ({ file }: PhoneVoice) => phoneStatus.value?.installed?.includes(file) === true;

export async function readPacks(): Promise<void> {
  try {
    phoneVoices.value ??= (await callReader<{ voices?: PhoneVoice[] }>('vvVoices')).voices ?? null;
    phoneStatus.value = (await callReader<PhoneStatus | undefined>('vvStatus')) ?? null;
  } catch {
    // The app is busy or too old to answer: what it said last stays in view.
  }
}

export function watchPacks(): () => void {
  void readPacks();
  const timer = setInterval(readPacks, WATCH_MS);
  return () => clearInterval(timer);
}

export async function fetchPack({ file }: PhoneVoice): Promise<void> {
  try {
    phoneStatus.value =
      (await callReader<PhoneStatus | undefined>('vvDownload', { file, cell: true })) ?? phoneStatus.peek();
  } catch {
    ttsMsg('入れられませんでした。もう一度試してください');
  }
}

export async function removePacks(): Promise<void> {
  try {
    await Promise.all(phoneStatus.peek()?.installed.map((file) => callReader('vvRemove', { file })) ?? []);
    await readPacks();
  } catch {
    ttsMsg('消せませんでした。もう一度試してください');
  }
}
