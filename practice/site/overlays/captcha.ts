import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Express, Router } from 'express';
import type { Server } from 'socket.io';
import {
  captchaCardOf,
  captchaDelayMs,
  type Effect,
  normalizeEffect,
  parseEffects,
} from '../../../src/rules/matching/effects.ts';
import { asRecord, numberOr } from '../../../src/rules/values.ts';
import { siteOf } from '../answers.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { isProgram, programOn } from '../program.ts';

interface Puzzle {
  card: 'captcha-icon' | 'captcha';
  /** Whose picture is to be found, where the card asks for it. */
  face?: string;
}

export function mountCaptchaPage(open: Router): void {
  open.get('/captcha', (_request, response) => {
    response.type('html').send(readFileSync(join(import.meta.dirname, 'captcha.html'), 'utf8'));
  });
}

/** What viewers put in the streamer's way: puzzles and mosaics, which the program lays over the streamer's game. */
export function mountCaptchas(app: Express, realtime: Server, data: StreamerData): void {
  const program = () => programOn(realtime);
  let posed: object = {};

  /** False when no program is there to show it. */
  function pose({ card, face = '' }: Puzzle): boolean {
    const to = program();
    if (!to) return false;
    const { count, sec } = asRecord(data.account('overlay_cards')[card]);
    const until = Date.now() + numberOr(sec, 30) * 1000;
    posed = { face: card === 'captcha-icon' ? face : '', count: numberOr(count, 3), until };
    // A page that is open takes it at once.
    realtime.to('captcha').emit('captcha:puzzle', posed);
    to.emit('captcha:open', { url: `http://${to.handshake.headers.host}/captcha`, sec: numberOr(sec, 30) });
    return true;
  }

  app.post('/api/web/captcha/test', (request, response) => {
    const face = `${siteOf(request)}/overlays/art/sample-1.svg`;
    response.json({ app: pose({ card: request.body.card, face }) });
  });
  app.post('/api/web/mosaic/test', (_request, response) => {
    program()?.emit('mosaic:open', { sec: 10, block: 24 });
    response.json({ app: program() !== undefined });
  });

  const findEffect = (id: unknown) =>
    parseEffects(JSON.stringify(data.effects)).find((one) => String(one.id) === String(id));
  function poseIn(effect: Pick<Effect, 'items'> | undefined, face: string) {
    const delay = effect && captchaDelayMs(effect);
    if (effect && delay != null) setTimeout(pose, delay, { card: captchaCardOf(effect), face });
  }
  // What else is in the effect plays on its page.
  app.post('/api/web/effects/:id/test', ({ params: { id }, body: { effect } }, _response, next) => {
    poseIn(effect ? normalizeEffect(effect) : findEffect(id), '');
    next();
  });

  realtime.on('connection', (socket) => {
    if (socket.handshake.query.captcha) {
      socket.join('captcha');
      socket.emit('captcha:puzzle', posed);
    }
    if (!isProgram(socket)) return;
    socket.on('captcha:fire', pose);
    socket.on('effect:fire', ({ id, ev }) => poseIn(findEffect(id), ev.who.face));
  });
}
