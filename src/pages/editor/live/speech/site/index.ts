import { effect, untracked } from '@preact/signals';
import { boot } from '../../../boot.ts';
import { place } from '../../../frame/place.ts';
import { serverLine } from '../../../frame/server-events.ts';
import { registerReader } from '../reader.ts';
import { ttsSettings } from '../tts.ts';
import { bringInLine, phoneReader } from './phone-reader.tsx';
import type { SiteReader } from './site-reader.ts';
import { browserReader, canRead } from './site-scripts.ts';
import { followSoundTurn } from './sound-turn.ts';
import { summaryOf } from './summary.ts';
import { followVoices, tabReader } from './tab-reader.tsx';

export { readsByItself } from './phone-reader.tsx';

let reader: SiteReader | null = null;

/** The voice at the member site: the browser's, or that of the phone's app. */
export function startSiteSpeech(): void {
  followSoundTurn();
  if (place.isGuest || !canRead()) return;
  reader = place.inPhoneApp ? phoneReader : tabReader;
  registerReader(reader);
  followVoices();

  let isFirst = true;
  effect(() => {
    const settings = ttsSettings.value;
    if (!settings) return;
    browserReader().setSettings(settings);
    if (isFirst && place.inPhoneApp) untracked(bringInLine);
    isFirst = false;
  });
  browserReader().attach?.(serverLine(), 'reader', boot.STUDIO_OT);
}

export const canReadHere = () => reader !== null;

/** Empty while the settings aren't known. */
export function ttsSummary(): string {
  const settings = ttsSettings.value;
  return reader && settings ? summaryOf(settings, reader.voiceName(settings)) : '';
}
