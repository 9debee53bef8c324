import { signal } from '@preact/signals';
import type { TtsKind, TtsSettings, VoicevoxSpeaker, VoicevoxStatus } from '../../../../../rules/speech/tts-records.ts';
import { ask } from '../../../saving/request.ts';
import { ttsMsg } from '../messages.ts';

/** The voice on this machine, which the local server looks after. */

const WATCH_MS = 2_000;
const RETRY_LOOK_MS = 800;
const NOT_REACHED = 'アプリの読み上げに届きませんでした。もう一度試してください';

/** Null while it isn't known. */
export const engine = signal<VoicevoxStatus | null>(null);
export const speakers = signal<readonly VoicevoxSpeaker[]>([]);

export async function readEngine(): Promise<void> {
  // An engine that can't run is no failure of the question.
  const { status, data } = await ask('GET', '/api/tts/vv/status');
  if (status) engine.value = status === 200 ? (data as unknown as VoicevoxStatus) : null;
  if (!engine.value?.ready || speakers.value.length > 0) return;
  const answer = await ask<{ speakers?: VoicevoxSpeaker[] }>('GET', '/api/tts/vv/speakers');
  if (answer.ok && answer.data.speakers) speakers.value = answer.data.speakers;
}

/** Gives the way to end it. */
export function watchEngine(): () => void {
  void readEngine();
  const timer = setInterval(readEngine, WATCH_MS);
  return () => clearInterval(timer);
}

/** Gives the answer's fields; null when the reader wasn't reached, and then it has said so. */
export async function tellEngine(action: 'refresh' | 'test' | 'retry' | 'stop', body: object = {}) {
  const { ok, data } = await ask('POST', `/api/tts/vv/${action}`, { body });
  if (!ok) ttsMsg(NOT_REACHED);
  return ok ? data : null;
}

const READ_BY = {
  voicevox: 'VOICEVOX で読みました',
  windows: 'Windows の声で読みました（VOICEVOX の準備がまだ）',
  /** No voice has answered. */
  '': NOT_REACHED,
};

export async function trySample(kind: TtsKind, settings: TtsSettings): Promise<void> {
  ttsMsg('作っています…');
  const answer = await tellEngine('test', { speaker: settings.vvSpeaker, settings, kind });
  if (answer) ttsMsg(READ_BY[answer.how as keyof typeof READ_BY] ?? NOT_REACHED);
}

export async function stopReading(): Promise<void> {
  if (await tellEngine('stop')) ttsMsg('止めて、待ちを消しました');
}

export async function installNow(): Promise<void> {
  if (await tellEngine('retry')) setTimeout(readEngine, RETRY_LOOK_MS);
}
