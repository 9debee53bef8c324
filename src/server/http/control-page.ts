import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Express } from 'express';
import { numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';

/** A plain page for everything that works, until the editor has taken over its last button. */
export function mountControlPage(
  app: Express,
  services: Pick<Services, 'config' | 'connections' | 'db' | 'gate' | 'overlayData' | 'overlayPush' | 'testSends'>,
): void {
  app.get('/control', services.gate.requireAuth, (request, response) => {
    const { streamerId } = request.session;
    const profile = streamerId === undefined ? null : services.db.getStreamerProfile(streamerId);
    // It stands in a script element, which nothing but a "<" can end.
    const saved = { ...profile, setId: services.overlayData.resolveOverlaySetId() };
    const json = JSON.stringify(saved).replaceAll('<', '\\u003c');
    const page = readFileSync(join(services.config.PROGRAM_DIR, 'views', 'control.html'), 'utf8');
    response.type('html').send(page.replace('"{saved}"', () => json));
  });

  app.get('/api/control/channels', services.gate.requireAuth, (request, response) => {
    const user = services.db.getUserByStreamerId(request.session.streamerId ?? 0);
    const { tiktokId, minecraftUsername, youtubeChannelId, kickChannel, twitchChannel } = user ?? {};
    response.json({ tiktokId, minecraftUsername, youtubeChannelId, kickChannel, twitchChannel });
  });

  // The next live begins with it.
  app.post('/api/control/open-set', services.gate.requireAuth, ({ body }, response) => {
    services.db.setSetting('overlay_active_set_id', numberOr(body?.setId, null));
    services.overlayPush.relayNotify();
    response.json({ success: true });
  });

  // Rules answer events only while their set is live. With no platform connected, the set that is open on the page is
  // live for the length of this one event.
  app.post('/api/control/test-send', services.gate.requireAuth, async (request, response) => {
    const { streamerId = 0 } = request.session;
    const username = services.db.getUserByStreamerId(streamerId)?.username ?? '';
    const { kind, setId } = request.body ?? {};
    const { connections } = services.connections;
    const standIn = { tiktokLive: null, setId: numberOr(setId, null), platform: 'tiktok' } as const;
    let error = '';
    if (!connections.has(username)) {
      // The overlays show this set before, during and after.
      services.db.setSetting('overlay_active_set_id', standIn.setId);
      connections.set(username, standIn);
    }
    try {
      await services.testSends.testSend(
        { kind, setId },
        {
          username,
          tell() {},
          blocked({ runningSetName }) {
            error = `いま起動中のサーバーは別セット「${runningSetName}」です`;
          },
        },
      );
    } finally {
      if (connections.get(username) === standIn) connections.delete(username);
    }
    response.json(error ? { success: false, error } : { success: true });
  });
}
