/*
 * Keeps the streamer's effects in data.effects and sends the ones that fire to the pages in the
 * 'effects' room. The routes read the list through effects() and write it back whole through
 * store, which numbers it anew. A firing comes from the program's socket or from the test route,
 * and leaves as a payload for that room. Uploaded videos land in the folder that mountEffectFiles
 * serves, so both mounts need the same one.
 */
import { join } from 'node:path';
import express, { type Express, type Response, type Router } from 'express';
import type { Server } from 'socket.io';
import { bundle } from '../../../scripts/build-pages.ts';
import {
  buildEffectPayload,
  type Effect,
  isRetiredEffect,
  normalizeEffect,
  parseEffects,
  payloadFromFireMessage,
} from '../../../src/rules/matching/effects.ts';
import { textOf } from '../../../src/rules/text.ts';
import { asRecord } from '../../../src/rules/values.ts';
import { notFound } from '../answers.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { fileIn, keepFile } from '../media/pictures.ts';
import { isProgram } from '../program.ts';

const PLAYER = join(import.meta.dirname, '..', '..', 'pages', 'effects', 'effects-player.ts');
const readVideo = express.raw({ type: 'multipart/form-data', limit: '51mb' });

/** What the streamer's own videos and the my-screen page are played from. */
export function mountEffectFiles(open: Router, folder: string): void {
  open.use('/wm/1', express.static(folder));
  let built: ReturnType<typeof bundle> | undefined;
  open.get('/effects-player.js', async (_request, response) => {
    // The promise is kept rather than its result, so requests that come in during the first build
    // share it.
    built ??= bundle([PLAYER]);
    const [script = ''] = (await built).values();
    response.type('js').send(Buffer.from(script));
  });
}

/** The streamer's screen effects: kept here, and played over the my-screen page when the program says that one fires. */
export function mountEffects(app: Express, realtime: Server, data: StreamerData, folder: string): void {
  // Going through JSON text gives fresh objects on each call, so sorting or changing them leaves
  // data.effects alone until store is called.
  const effects = () => parseEffects(JSON.stringify(data.effects));
  const toPages = () => realtime.to('effects');

  // `sort` counts from 1 without gaps: once the second of three is deleted, the third gets 2.
  const store = (list: readonly object[]) => {
    data.effects = list.map((effect, place) => ({ ...effect, sort: place + 1 }));
  };
  /** Answers for one of them. */
  const ofEffect = (id: unknown, response: Response, answer: (effect: Effect, rank: number) => void) => {
    // The id from the path is text, so ids are compared as text. An unknown one gives rank -1, and
    // all[-1] is undefined, which ends as not found.
    const all = effects();
    const rank = all.findIndex((effect) => String(effect.id) === id);
    const effect = all[rank];
    if (!effect) return notFound(response);
    answer(effect, rank);
    response.json({ ok: true });
  };

  app.get('/api/web/effects', (_request, response) => {
    response.json({ effects: effects().filter((effect) => !isRetiredEffect(effect)) });
  });
  app.post('/api/web/effects', ({ body }, response) => {
    // The 0 covers an empty list, where Math.max() alone would give -Infinity. Ids 1, 2 and 5 lead
    // to 6, an empty list to 1.
    const id = Math.max(0, ...effects().map((one) => one.id)) + 1;
    const effect = { id, screen: 'my', ...normalizeEffect(body) };
    store([...effects(), effect]);
    response.json({ effect });
  });
  app.post('/api/web/effects/reorder', ({ body: { ids } }, response) => {
    // Effects that `ids` leaves out get ids.length and so go last, in their old order, as the sort
    // is stable. With effects 1, 2, 3 and ids [3, 1] the places are 1, 2, 0, which gives 3, 1, 2.
    const placeOf = ({ id }: Effect) => (ids.includes(id) ? ids.indexOf(id) : ids.length);
    store(effects().sort((a, b) => placeOf(a) - placeOf(b)));
    response.json({ ok: true });
  });
  app.post('/api/web/effects/clear', (_request, response) => {
    toPages().emit('overlay:effects-clear');
    response.json({ ok: true });
  });
  app.put('/api/web/effects/:id', ({ params: { id }, body }, response) =>
    ofEffect(id, response, (effect) =>
      store(effects().map((one) => (one.id === effect.id ? { ...one, ...normalizeEffect(body) } : one))),
    ),
  );
  app.delete('/api/web/effects/:id', ({ params: { id } }, response) =>
    ofEffect(id, response, (effect) => store(effects().filter((one) => one.id !== effect.id))),
  );
  app.post('/api/web/effects/:id/test', ({ params: { id }, body }, response) =>
    ofEffect(id, response, (effect, rank) => {
      // Edits sent along are tried out without being stored.
      const played = body.effect ? { ...effect, ...normalizeEffect(body.effect) } : effect;
      const giftName = textOf(asRecord(played.trigger.data).giftName || 'Rose');
      const sample = { who: { nickname: 'テスト' }, giftName, count: 1, giftDiamond: 1 };
      toPages().emit('overlay:effect', buildEffectPayload(played, 1, sample, Date.now(), { rank }));
    }),
  );

  app.post('/api/web/effect-video', readVideo, async (request, response) => {
    const file = await fileIn(request, 'video');
    // The address has to begin like the static mount in mountEffectFiles.
    if (file) response.json({ video: { url: `/wm/1/${keepFile(folder, ...file)}` } });
    else response.status(400).json({ error: 'no file' });
  });

  realtime.on('connection', (socket) => {
    if (socket.handshake.query.effects) socket.join('effects');
    if (!isProgram(socket)) return;
    socket.on('effect:fire', (message) => {
      // The list is read at each firing, so an edit counts from the next one on.
      const payload = payloadFromFireMessage(effects(), message, Date.now());
      if (payload) toPages().emit('overlay:effect', payload);
    });
  });
}
