import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { each, maybe, number, recordOf, shaped, tableOf, text, yesOrNo } from '../../../../rules/shape.ts';
import type { TtsKind, TtsSettings } from '../../../../rules/speech/tts-records.ts';
import { type Answer, ask, settingsIn } from '../../saving/request.ts';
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

const SETTINGS = recordOf<TtsSettings>({
  ...each(maybe(yesOrNo), 'on', 'readName', 'skipOld', 'stripEmoji', 'stripUrl'),
  ...each(maybe(text), 'lang', 'voice', 'ngWords'),
  ...each(maybe(number), 'vvSpeaker', 'rate', 'pitch', 'volume', 'maxLen'),
  kinds: maybe(tableOf(yesOrNo)),
});

/** Kinds pressed here that aren't saved yet. The others are as the site has them: another window switches them, too. */
let pressed: TtsSettings['kinds'] = {};
let stored: TtsSettings['kinds'] = {};

export const tts = createSavedRecord<TtsSettings>({
  pauseMs: PAUSE_MS,
  read: async () => storedIn(await ask('GET', PATH)),
  async save(settings) {
    const sent = pressed;
    // It may have been switched since the record was read, here or elsewhere.
    const body = {
      settings: { ...settings, kinds: settings.kinds && { ...stored, ...sent }, on: isOn.peek() === true },
    };
    // A phone may end the page at any time.
    const answer = storedIn(await ask('PUT', PATH, { body, keepalive: true }));
    if (answer.ok) {
      if (pressed === sent) pressed = {};
      return answer;
    }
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

let presses = 0;

/**
 * For readers that go by the stored settings, as every other device does: an "on" that can't be stored is taken back. False
 * while nobody knows the settings, for then nothing is switched.
 */
export function switchStored(on: boolean): Promise<void> | false {
  presses += 1;
  const press = presses;
  return (
    tts.change({ on }) &&
    tts.flush().then((isStored) => {
      if (on && !isStored && press === presses) tts.change({ on: false });
    })
  );
}

export function toggleKind(kind: TtsKind): void {
  const kinds = tts.value.peek()?.kinds;
  const isWanted = kinds?.[kind] !== true;
  if (tts.change({ kinds: { ...kinds, [kind]: isWanted } })) pressed = { ...pressed, [kind]: isWanted };
}

function storedIn(answer: Answer<{ settings?: TtsSettings }>): Answer<TtsSettings> {
  const found = settingsIn<TtsSettings>(answer);
  if (!found.ok) return found;
  const data = shaped(SETTINGS, found.data);
  stored = data.kinds;
  return { ...found, data };
}
