import type { TtsSettings } from '../../../../../rules/speech/tts-records.ts';
import type { Reader } from '../reader.ts';

export interface SiteReader extends Reader {
  /** Whose voice is heard with these settings. */
  voiceName(settings: TtsSettings): string;
}
