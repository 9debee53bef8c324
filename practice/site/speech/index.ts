import type { Site } from '../../site.ts';
import { mountReaders } from './readers.ts';
import { mountSettings } from './settings.ts';

/** The live read aloud: how the streamer wants it, and the browser tabs that do it. */
export function mountSpeech({ app, realtime, data }: Site): void {
  mountSettings(app, data);
  mountReaders(app, realtime);
}
