import { registerSave } from '../saving/save-gate.ts';
import { takeNgWords } from './ng-words.tsx';
import { followSwitch, tts } from './tts.ts';

/** The voice that reads the live. */
export { NgWordsField } from './ng-words.tsx';
export { SpeechControl } from './speech-control.tsx';
/** With the words that no overlay may show. */
export { tts } from './tts.ts';

export function startSpeech(): void {
  registerSave(tts.flush, () => {
    takeNgWords();
    tts.leave();
  });
  followSwitch();
  void tts.read();
}
