/** The sentences of the speech reader, for the member site's pages. */
import { createTtsText } from '../../rules/speech/tts-text.ts';

Object.assign(window, { QVRTTSText: createTtsText(Math.random) });
