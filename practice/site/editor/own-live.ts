/*
 * Keeps the state of the site's own live connection and answers the editor's questions about it.
 * The state lives in three variables of mountOwnLive, which the socket events of the program and
 * the routes change, and status turns them into one answer. A program that starts to broadcast
 * ends the site's connection; a forced connect from the page starts one even while the program is
 * there.
 */
import type { SiteLiveStatus } from '../../../src/rules/editor/page.ts';
import { type Platform, platformOf } from '../../../src/rules/platforms.ts';
import type { Site } from '../../site.ts';
import { isForGuest } from '../data/asking.ts';
import { isProgram, programOn } from '../program.ts';
import { followSetInUse } from '../sets/set-in-use.ts';
import { letViewersTalk } from '../speech/own-viewers.ts';
import { visitorOf } from './visitor.ts';

/**
 * The site can be live by itself, without the streamer's program. Here that is a state, and viewers who only talk.
 * Only one of the two is live: whoever connects last.
 */
export function mountOwnLive({ open, app, realtime, data, token }: Site): void {
  // null means that the site is not live. While it is set, sites has at least one platform, and
  // setName keeps the set's name for when its row is gone.
  let own: { sites: Platform[]; set: unknown; setName: string } | null = null;
  // Stays true after the program took over until the next connect or disconnect on the page, so
  // that the page can say why its connection ended.
  let isTakenOver = false;
  let isProgramLive = false;
  const inUse = followSetInUse(realtime, data);
  letViewersTalk(realtime, () => own !== null);

  realtime.on('connection', (socket) => {
    if (!isProgram(socket)) return;
    socket.on('broadcaster:state', ({ broadcasting }) => {
      isProgramLive = broadcasting;
      if (!broadcasting || !own) return;
      own = null;
      isTakenOver = true;
    });
    socket.on('disconnect', () => {
      // Another connection of the program may still be open, and then its state stays.
      if (!programOn(realtime)) isProgramLive = false;
    });
  });

  // Compared as text, for an id from a request may be a string where the row has a number.
  const nameOf = (set: unknown) => data.rows('sets').find(({ id }) => String(id) === String(set))?.name;

  function status(): SiteLiveStatus {
    const { set, setName } = own ?? { set: inUse.shown(), setName: '' };
    const liveSetId = own || isProgramLive ? String(set ?? '') : null;
    const name = nameOf(set);
    return {
      state: own ? 'connected' : isTakenOver ? 'app_takeover' : 'disconnected',
      ...(isTakenOver && { message: 'PCアプリが配信につないだので、こちらの接続は切りました' }),
      connected: (own?.sites ?? []).map((platform) => ({ platform })),
      appPresent: programOn(realtime) !== undefined,
      appBroadcasting: isProgramLive,
      ...(liveSetId && { liveSetId, liveSetName: String(name ?? setName) }),
      liveSetSwitchable: own !== null,
      liveSetGone: name === undefined,
    };
  }

  app.get('/api/live/status', (_request, response) => {
    // Guests learn nothing of the streamer's connection.
    response.json(isForGuest() ? { state: 'disconnected', connected: [] } : status());
  });

  app.post('/api/live/connect', ({ body: { platform, forceWeb } }, response) => {
    if (!forceWeb && programOn(realtime)) {
      // The page has its own words for both questions.
      response.json({ state: isProgramLive ? 'app_running' : 'app_open' });
      return;
    }
    const set = data.account('open_set').id ?? data.rows('sets')[0]?.id;
    // Only the first platform decides the set. A second one joins what is already live, and the
    // Set keeps a platform from being listed twice.
    own ??= { sites: [], set, setName: String(nameOf(set) ?? '') };
    own.sites = [...new Set([...own.sites, platformOf(platform)])];
    isTakenOver = false;
    response.json(status());
  });

  app.post('/api/live/disconnect', ({ body: { platform } }, response) => {
    // Without a platform, all of them are cut. As soon as none is left, own goes back to null.
    if (own) own.sites = platform ? own.sites.filter((site) => site !== platform) : [];
    if (!own?.sites.length) own = null;
    isTakenOver = false;
    response.json(status());
  });

  app.post('/api/live/stop-app', (_request, response) => {
    const socket = programOn(realtime);
    // The program doesn't answer this one.
    socket?.emit('app:stop-tiktok');
    response.json(socket ? { ok: true } : { ok: false, message: 'アプリが見つかりませんでした' });
  });

  app.post('/api/live/live-set', ({ body: { setId } }, response) => {
    const name = nameOf(setId);
    // Only a running connection of the site can change its set, and only to one that still exists.
    if (!own || name === undefined) {
      response.status(409).json({ ok: false, message: 'いまは切り替えられません' });
      return;
    }
    Object.assign(own, { set: setId, setName: name });
    response.json({ ok: true, liveSetId: setId, liveSetName: name });
  });

  open.get('/sub', (request, response) => {
    const isMember = visitorOf(request.get('cookie'), token) === 'member';
    if (!isMember) response.status(401).type('text').send('ログインしてください');
    else response.type('html').send('<!doctype html><title>ライブモニター</title><p>ここに配信のようすが出ます。');
  });
}
