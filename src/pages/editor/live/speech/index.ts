import { registerSave } from '../../saving/save-gate.ts';
import { takeNgWords } from './ng-words.tsx';
import { tts } from './tts.ts';

/** The voice that reads the live. */
export { NgWordsField } from './ng-words.tsx';
export { startProgramSpeech } from './program/program-reader.tsx';
export { SpeechControl } from './speech-control.tsx';
export { SpeechFoot, SpeechSettings, SpeechSwitch } from './speech-panel.tsx';
/** With the words that no overlay may show. */
export { isOn, toggleTtsOn, tts } from './tts.ts';

export function startSpeech(): void {
  const afterWords = (save: () => unknown) => async () => {
    takeNgWords();
    await save();
  };
  registerSave(afterWords(tts.flush), afterWords(tts.leave));
  void tts.read();
}
