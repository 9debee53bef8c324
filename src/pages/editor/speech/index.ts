import { registerSave } from '../saving/save-gate.ts';
import { takeNgWords } from './ng-words.tsx';
import { tts } from './tts.ts';

/** The voice that reads the live. */
export { EngineLine } from './engine-line.tsx';
export { LanguageSelect } from './language-select.tsx';
export { ttsMsg } from './messages.ts';
export { NgWordsField } from './ng-words.tsx';
export { startProgramSpeech } from './program/program-reader.tsx';
export { type Reader, reader, registerReader } from './reader.ts';
export { SpeechControl } from './speech-control.tsx';
export { SpeechPanel } from './speech-panel.tsx';
/** With the words that no overlay may show. */
export { isOn, toggleTtsOn, tts } from './tts.ts';

export function startSpeech(): void {
  registerSave(tts.flush, () => {
    takeNgWords();
    tts.leave();
  });
  void tts.read();
}
