/*
 * Stores the arrangements of the my-screen page by slot and shows the active one on stream. The
 * page gets its layout built in when it loads, and later ones through the 'my-screen' event that
 * tell sends. A check in front of the editor's routes settles which slot is meant and leaves it in
 * response.locals for them. Whatever changes a slot has to save first and call tell afterwards, as
 * tell reads the stored data again.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Express, Router } from 'express';
import type { Server } from 'socket.io';
import { NEW_OVERLAYS } from '../../../src/rules/overlay/catalogue/kinds.ts';
import { MY_SCREEN_SLOTS, normalizeAspect, normalizeMyScreenItem } from '../../../src/rules/overlay/my-screen.ts';
import { asList, asRecord } from '../../../src/rules/values.ts';
import { fillPage } from '../../../src/server/lib/page.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { TOKEN } from './overlay-pages.ts';

const PAGE = join(import.meta.dirname, 'my-screen.html');
const KINDS = NEW_OVERLAYS.filter(({ preview }) => !preview).map(({ id, name, cat }) => ({
  kind: id,
  label: name,
  cat,
}));
/**
 * Numbers from 0 up to MY_SCREEN_SLOTS - 1; the slot check below relies on their being numbers.
 */
const SLOTS = Array.from({ length: MY_SCREEN_SLOTS }, (_, slot) => slot);

const activeSlot = (data: StreamerData) => Number(data.account('my_screen_active').active_slot ?? 0);
const layoutOf = (data: StreamerData, slot: number) => {
  // A slot that was never saved has no row and reads as an empty layout.
  const { aspect, items } = data.rows('my_screen').find((row) => row.slot === slot) ?? {};
  return { slot, aspect: normalizeAspect(aspect), items: asList(items) };
};

/** The page for the streaming software, at "/o/<token>?view=my". It shows a change at once. */
export function mountMyScreenPage(open: Router, data: StreamerData): void {
  open.get(`/o/${TOKEN}`, ({ query }, response, next) => {
    // Other views share this address, so they are left to the handlers that follow.
    if (query.view !== 'my') return next();
    const layout = layoutOf(data, activeSlot(data));
    const globals = { __MYSCREEN_NO_AUTOPOLL: true, __MYSCREEN_EXTRA_KINDS: KINDS, __LAYOUT: layout };
    response.send(fillPage(readFileSync(PAGE, 'utf8'), globals, {}));
  });
}

/** The streamer's five arrangements. This site keeps parts of any kind. */
export function mountMyScreen(app: Express, realtime: Server, data: StreamerData): void {
  // Sends the active slot, whichever one was saved: after an edit to slot 3 while 0 is active, the
  // pages get slot 0 again. The poke goes to every connected socket, not just to the overlays.
  const tell = () => {
    realtime.to('overlays').emit('my-screen', layoutOf(data, activeSlot(data)));
    realtime.emit('sync:poke');
  };
  // Stands before the slot check, which would otherwise run for this path too.
  app.get('/api/web/my-screen/slots', (_request, response) => {
    const slots = SLOTS.map((slot) => ({ slot, count: layoutOf(data, slot).items.length }));
    response.json({ activeSlot: activeSlot(data), slots });
  });

  // `use` matches by prefix, so this also covers "/active". A query holds text and is made a
  // number, but a body must bring a number already: 2 passes, "2" is refused. Text that is no
  // number becomes NaN, which isn't in the list.
  app.use('/api/web/my-screen', ({ query, body, method }, response, next) => {
    const asked = method === 'GET' ? Number(query.slot ?? activeSlot(data)) : body.slot;
    response.locals.slot = asked;
    if (SLOTS.includes(asked)) next();
    else response.status(400).json({ error: 'bad slot', message: '枠の指定が不正です' });
  });
  app.get('/api/web/my-screen', (_request, response) => {
    response.json(layoutOf(data, response.locals.slot));
  });
  app.put('/api/web/my-screen', ({ body }, response) => {
    const { slot } = response.locals;
    // Each part is normalised by its own kind before it is stored, so the answer may differ from
    // what was sent.
    const items = asList(body.items).map((item) => normalizeMyScreenItem(String(asRecord(item).kind), item));
    data.save('my_screen', { slot, aspect: normalizeAspect(body.aspect), items });
    response.json(layoutOf(data, slot));
    tell();
  });
  app.put('/api/web/my-screen/active', (_request, response) => {
    const { slot } = response.locals;
    data.saveAccount('my_screen_active', { active_slot: slot });
    response.json({ ok: true, activeSlot: slot, layout: layoutOf(data, slot) });
    tell();
  });
}
