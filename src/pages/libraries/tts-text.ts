/** The sentences of the speech reader, for the member site's pages. */
import { createTtsText } from '../../rules/tts-text.ts';

Object.assign(window, { QVRTTSText: createTtsText(Math.random) });
