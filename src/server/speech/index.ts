import type { Express } from 'express';
import { errorText } from '../../common/error-text.ts';
import { asRecord, numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';
import { SETTINGS_CHECK_MS, SPEECH_SWITCHED } from './tts-app.ts';
import { UPDATE_CHECK_MS } from './voicevox-manager.ts';

/** The engine's install and start are heavy: the program comes up first. */
const START_DELAY_MS = 8_000;

export function startSpeech({ relay, ttsApp, voicevox }: Pick<Services, 'relay' | 'ttsApp' | 'voicevox'>): void {
  relay.onSoundHolder(ttsApp.setHolder);
  setTimeout(() => {
    void voicevox.ensure().then(voicevox.checkUpdate);
    void ttsApp.refresh();
  }, START_DELAY_MS);
  setInterval(ttsApp.refresh, SETTINGS_CHECK_MS);
  setInterval(voicevox.checkUpdate, UPDATE_CHECK_MS);
}

/** What the editor's speech panel asks. */
export function mountSpeech(app: Express, services: Pick<Services, 'gate' | 'realtime' | 'ttsApp' | 'voicevox'>): void {
  const { requireAuth } = services.gate;
  const base = '/api/tts/vv';
  services.realtime.onConnection(({ socket, overlayOnly }) => {
    if (!overlayOnly) socket.emit(SPEECH_SWITCHED, { on: services.ttsApp.isOn });
  });

  app.get(`${base}/status`, requireAuth, (_request, response) => {
    response
      .set('Cache-Control', 'no-store')
      .json({ ok: true, ...services.voicevox.status(), reader: services.ttsApp.state() });
  });
  app.get(`${base}/speakers`, requireAuth, async (_request, response) => {
    try {
      response.json({ ok: true, speakers: await services.voicevox.speakers() });
    } catch (error) {
      response.status(502).json({ ok: false, error: errorText(error) });
    }
  });
  app.post(`${base}/test`, requireAuth, async ({ body }, response) => {
    const { speaker, settings, kind } = asRecord(body);
    try {
      const how = await services.ttsApp.test(numberOr(speaker, 0), asRecord(settings), kind);
      response.json({ ok: true, how });
    } catch (error) {
      response.status(502).json({ ok: false, error: errorText(error) });
    }
  });

  app.post(`${base}/switch`, requireAuth, async ({ body }, response) => {
    try {
      await services.ttsApp.turn(asRecord(body).on === true);
      response.json({ ok: true });
    } catch (error) {
      response.status(502).json({ ok: false, error: errorText(error) });
    }
  });

  // Nobody waits for what these set off.
  const orders = {
    retry: () => services.voicevox.ensure(true),
    refresh: () => services.ttsApp.refresh(),
    stop: () => services.ttsApp.stop(),
  };
  for (const [name, order] of Object.entries(orders)) {
    app.post(`${base}/${name}`, requireAuth, (_request, response) => {
      void order();
      response.json({ ok: true });
    });
  }
}
