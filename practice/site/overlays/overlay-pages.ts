import { join } from 'node:path';
import express from 'express';
import { normalizeRankings } from '../../../src/rules/overlay/account-overlay.ts';
import type { OverlayGift } from '../../../src/rules/overlay/overlay-feed.ts';
import type { LocalOverlayPayload } from '../../../src/rules/overlay/overlay-payload.ts';
import { metricOf } from '../../../src/rules/overlay/overlay-payload.ts';
import { normalizeSetSettings } from '../../../src/rules/overlay/overlay-settings.ts';
import { readPage } from '../../../src/server/lib/page.ts';
import { overlayPageFile } from '../../../src/server/overlay/overlay-page.ts';
import type { Site } from '../../site.ts';
import { isForGuest } from '../data/asking.ts';
import { isProgram } from '../program.ts';

const ROOT = join(import.meta.dirname, '..', '..', '..');
/** Stands in the address of the streamer's overlays. */
export const TOKEN = 'practice-overlays';
/** Stands in the address of a guest's overlays, which get no data. */
export const GUEST_TOKEN = 'practice-guest';
export const isToken = (token: unknown) => token === TOKEN || token === GUEST_TOKEN;

const NOTHING_YET: Omit<LocalOverlayPayload, 'rankingSettings'> = {
  settings: normalizeSetSettings({}),
  actions: [],
  metrics: { 'tiktok.uptimeSec': 0, winCurrent: 0, goalCurrent: null },
  giftMultiplier: null,
  viewerStats: [],
  rankingViewers: { gift: [], like: [], comment: [] },
};

/**
 * The streamer's overlays on the member site, at "/o/<token>": the program's own pages, fed by what the program tells on
 * its realtime line.
 */
export function mountOverlayPages({ open, app, realtime, data }: Site): void {
  // The looks of the rankings are the site's own matter.
  const looks = () => normalizeRankings(data.account('account_ranking'));
  let update: Omit<LocalOverlayPayload, 'rankingSettings'> | null = null;
  const shown = () => update && { ...update, rankingSettings: looks() };
  /** Viewers who have followed before. */
  const followers = new Set<string>();

  app.post('/api/overlay/token', (_request, response) => {
    response.json({ token: TOKEN });
  });

  app.get(`/o/${TOKEN}`, ({ query }, response) => {
    const globals = {
      ...(update && !isForGuest() && { __OVERLAY_BOOT: shown() }),
      ...(query.view === 'ranking' && { __RANK_SETTINGS: looks()[metricOf(query.metric)] }),
    };
    response.send(readPage(ROOT, overlayPageFile(query.view), globals));
  });
  // Also the streaming software asks, which is nobody's browser.
  open.get('/api/overlay/ranking', ({ query }, response) => {
    const metric = metricOf(query.metric);
    const settings = looks()[metric];
    const viewers = (!isForGuest() && update?.rankingViewers[metric]) || [];
    response.json({ settings, viewerStats: viewers.slice(0, Number(query.limit) || settings.rankCount) });
  });
  // A ranking that is dressed anew changes on stream at once.
  app.put('/api/web/account-rankings', (_request, response, next) => {
    response.on('finish', () => update && realtime.to('overlays').emit('overlay:update', shown()));
    next();
  });
  app.use(express.static(join(ROOT, 'public')));

  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) {
      // The editor of a guest, who has no live.
      if (socket.handshake.auth.overlayToken === GUEST_TOKEN) {
        socket.emit('overlay:update', NOTHING_YET);
        return;
      }
      socket.join('overlays');
      if (update) socket.emit('overlay:update', shown());
      return;
    }
    const overlays = realtime.to('overlays');
    socket.on('overlay:update', (newest) => {
      update = newest;
      overlays.emit('overlay:update', shown());
    });
    socket.on('gift:received', (gift: OverlayGift) => overlays.emit('overlay:gift', gift));
    socket.on('roulette:spin', (spin) => overlays.emit('roulette:spin', spin));
    socket.on('viewer:follow', ({ viewerId }, answer) => {
      answer({ had: followers.has(viewerId) });
      followers.add(viewerId);
    });
  });
}
