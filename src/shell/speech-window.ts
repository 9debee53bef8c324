import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Speech } from '../common/process-messages.ts';
import type { DesktopWindow, HiddenPage } from './desktop/desktop.ts';

/** The hidden page that speaks. It opens with the first sentence, and again when it has gone. */
export interface SpeechWindow {
  ttsPlayerSend(speech: Speech): void;
}

interface SpeechWindowOptions {
  openHidden: DesktopWindow['openHidden'];
  programDir: string;
  /** It has said this, or never will. Without an id, it can say nothing at all. */
  onDone(id?: number): void;
}

export function createSpeechWindow({ openHidden, programDir, onDone }: SpeechWindowOptions): SpeechWindow {
  let ttsWin: Promise<HiddenPage> | null = null;
  let spoken: number | null = null;
  /** Each sentence of an evening would say it again. */
  let toldWhySilent = '';

  function ensureTtsWin(): Promise<HiddenPage> {
    if (ttsWin) return ttsWin;
    const opened = openHidden({
      address: pathToFileURL(join(programDir, 'views', 'tts-player.html')).href,
      onMessage(id) {
        if (Number(id) === spoken) spoken = null;
        onDone(Number(id));
      },
      onLost() {
        ttsWin = null;
        if (spoken !== null) onDone(spoken);
        spoken = null;
      },
    });
    ttsWin = opened;
    return opened;
  }

  return {
    async ttsPlayerSend(speech) {
      // There is nothing to stop.
      if (speech.type === 'tts-stop' && !ttsWin) return;
      spoken = speech.type === 'tts-stop' ? null : speech.id;
      try {
        // What comes meanwhile waits here too, in order.
        (await ensureTtsWin()).send(speech);
        toldWhySilent = '';
      } catch (error) {
        ttsWin = null;
        const { message } = error as Error;
        if (message !== toldWhySilent) console.error('[speech]', message);
        toldWhySilent = message;
        onDone();
      }
    },
  };
}
