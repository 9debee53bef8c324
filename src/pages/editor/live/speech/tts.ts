import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { TtsKind, TtsSettings } from '../../../../rules/speech/tts-records.ts';
import { ask, settingsIn } from '../../saving/request.ts';
import { createSavedRecord } from '../../saving/saved-record.ts';
import { ttsMsg } from './messages.ts';
import { reader } from './reader.ts';

/** How the live is read aloud: one record for all of the streamer's devices, and the switch of this machine's reader. */

const PATH = '/api/web/tts';
const PAUSE_MS = 450;

/** As a reader says that has a switch of its own, or as pressed. Null: it doesn't know yet, or has none. */
export const switched = signal<boolean | null>(null);

/** The site may be away, and the record unread, while the live is being read. Null while nobody knows. */
export const isOn: ReadonlySignal<boolean | null> = computed(
  () => switched.value ?? (tts.value.value && tts.value.value.on === true),
);

export const tts = createSavedRecord<TtsSettings>({
  pauseMs: PAUSE_MS,
  read: async () => settingsIn<TtsSettings>(await ask('GET', PATH)),
  async save(settings, { keepalive }) {
    // It may have been switched since the record was read, here or elsewhere.
    const body = { settings: { ...settings, on: isOn.peek() === true } };
    const answer = settingsIn<TtsSettings>(await ask('PUT', PATH, { body, keepalive }));
    if (answer.ok) return answer;
    const message = notSaved(answer.status);
    // What has changed since is on its way already, and has an end of its own.
    if (tts.value.peek() === settings) ttsMsg(message);
    return { ...answer, message };
  },
});

export function notSaved(status: number): string {
  return status ? '保存できませんでした。もう一度試してください' : '保存できませんでした（通信を確かめてください）';
}

export function toggleTtsOn(on = isOn.peek() !== true): void {
  reader.peek()?.switchTo(on);
}

export function toggleKind(kind: TtsKind): void {
  const kinds = tts.value.peek()?.kinds;
  tts.change({ kinds: { ...kinds, [kind]: kinds?.[kind] !== true } });
}
