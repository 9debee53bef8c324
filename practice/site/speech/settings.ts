/*
 * Serves the settings for reading aloud: a GET lays what is saved under tts over the first
 * settings, and a PUT hands the settings from the body to the account.
 */
import type { Express } from 'express';
import type { StreamerData } from '../data/streamer-data.ts';

const FIRST_SETTINGS = {
  on: true,
  kinds: { comment: true, gift: true, follow: true, join: true },
  lang: 'ja',
  voice: '',
  vvSpeaker: 3,
  rate: 1.2,
  pitch: 1,
  volume: 80,
  readName: false,
  maxLen: 40,
  skipOld: true,
  stripEmoji: true,
  stripUrl: true,
  ngWords: '',
  /** Nobody but the site knows what it is. */
  phoneVolume: 70,
};

/** How the streamer wants the live to be read. */
export function mountSettings(app: Express, data: StreamerData): void {
  app.get('/api/web/tts', (_request, response) => {
    // Saved fields win, and a field without a saved value keeps its first one. The merge is
    // shallow: a saved kinds replaces the whole object.
    response.json({ settings: { ...FIRST_SETTINGS, ...data.account('tts') } });
  });
  app.put('/api/web/tts', ({ body: { settings } }, response) => {
    data.saveAccount('tts', settings);
    response.json({ settings: data.account('tts') });
  });
  app.post('/api/web/tts/reader', (_request, response) => {
    response.json({ success: true });
  });
}
