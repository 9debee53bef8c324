import type { TtsKind, TtsSettings } from '../../../rules/tts-records.ts';
import { ask, settingsIn } from '../saving/request.ts';
import { createSavedRecord } from '../saving/saved-record.ts';
import { ttsMsg } from './messages.ts';
import { vvPost } from './voicevox.ts';

/** How the live is read aloud: one record for all of the streamer's devices. */

const PATH = '/api/web/tts';
const PAUSE_MS = 450;

/** What the member site said last of the switch. Nobody reads by a wish that it didn't hear. */
let isOnThere = false;

export const tts = createSavedRecord<TtsSettings>({
  pauseMs: PAUSE_MS,
  async read() {
    const answer = settingsIn<TtsSettings>(await ask('GET', PATH));
    if (answer.ok) isOnThere = answer.data.on === true;
    return answer;
  },
  async save(settings, { keepalive }) {
    const answer = settingsIn<TtsSettings>(await ask('PUT', PATH, { body: { settings }, keepalive }));
    if (answer.ok) {
      isOnThere = answer.data.on === true;
      void vvPost('refresh');
      return answer;
    }
    const message = answer.status
      ? '保存できませんでした。もう一度試してください'
      : '保存できませんでした（通信を確かめてください）';
    // What has changed since is on its way already, and has an end of its own.
    if (tts.value.peek() === settings) setTimeout(saveHasFailed, 0, message);
    return { ...answer, message };
  },
});

/** Its own retry tells nothing new. */
let isTakenBack = false;

function saveHasFailed(message: string) {
  if (!isTakenBack) ttsMsg(message);
  isTakenBack = tts.value.peek()?.on !== isOnThere;
  // Saved again: it may have arrived, and only the answer was lost.
  if (isTakenBack) tts.change({ on: isOnThere });
}

export function toggleTtsOn(on = tts.value.peek()?.on !== true): void {
  isTakenBack = false;
  if (tts.change({ on })) void tts.flush();
}

export function toggleKind(kind: TtsKind): void {
  const kinds = tts.value.peek()?.kinds;
  tts.change({ kinds: { ...kinds, [kind]: kinds?.[kind] !== true } });
}
