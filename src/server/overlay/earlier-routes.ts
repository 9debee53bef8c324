import type { Express } from 'express';
import { metricOf } from '../../rules/overlay/overlay-payload.ts';
import type { AccountOverlaySettings, OverlayProfile } from '../../rules/records.ts';
import { textOf } from '../../rules/text.ts';
import { asRecord, isRecord, numberOr } from '../../rules/values.ts';
import { httpError } from '../lib/http-error.ts';
import type { Services } from '../services.ts';
import { uncached } from './routes.ts';

/** What the two earlier pages ask for and the editor doesn't. All of it is the streamer's, so it needs the login. */
export function mountEarlierRoutes(
  app: Express,
  services: Pick<
    Services,
    'account' | 'config' | 'connectionManager' | 'db' | 'gate' | 'images' | 'overlayPush' | 'relay' | 'serverFolders'
  >,
): void {
  const { account, config, db, overlayPush } = services;
  const { requireAuth } = services.gate;

  app.get('/api/overlay/profiles', requireAuth, ({ query }, response) => {
    const setId = existingSet(services, query.setId);
    response.json({
      profiles: db.getOverlayProfiles(setId),
      limit: db.OVERLAY_PROFILE_LIMIT,
      defaults: db.DEFAULT_OVERLAY_SETTINGS,
      activeProfileId: db.getActiveOverlayProfileId(setId),
    });
  });

  app.post('/api/overlay/profiles', requireAuth, ({ body }, response) => {
    const { setId, name, settings } = asRecord(body);
    const id = db.createOverlayProfile(existingSet(services, setId), trimmed(name), settings);
    if (id === null) {
      response.status(400).json({ error: 'オーバーレイプロファイルは最大5個までです', code: 'LIMIT_PROFILE' });
      return;
    }
    overlayPush.relayNotify();
    response.json({ success: true, profile: db.getOverlayProfileById(id) });
  });

  app
    .route('/api/overlay/profiles/:id')
    .all(requireAuth)
    .put(({ params, body }, response) => {
      const { id, setId, ...stored } = existingProfile(services, params.id);
      const { name, settings } = asRecord(body);
      // What isn't sent stays. Settings that are no record would reset the whole look.
      db.updateOverlayProfile(id, setId, trimmed(name) || stored.name, isRecord(settings) ? settings : stored.settings);
      overlayPush.relayNotify();
      response.json({ success: true, profile: db.getOverlayProfileById(id) });
    })
    .delete(({ params }, response) => {
      const { id, setId } = existingProfile(services, params.id);
      db.together(() => {
        db.deleteOverlayProfile(id, setId);
        if (db.getActiveOverlayProfileId(setId) === id) {
          db.setActiveOverlayProfileId(setId, db.getOverlayProfiles(setId)[0]?.id ?? null);
        }
      });
      overlayPush.relayNotify();
      response.json({ success: true });
    });

  app.post('/api/overlay/active-profile', requireAuth, ({ body }, response) => {
    const { id, setId } = existingProfile(services, asRecord(body).profileId);
    db.setActiveOverlayProfileId(setId, id);
    overlayPush.relayNotify();
    response.json({ success: true });
  });

  app.post('/api/overlay/active-set', requireAuth, ({ body }, response) => {
    if (account.LOCAL_STREAMER_ID === null) throw httpError(401, 'ユーザーが見つかりません');
    db.setSetting('overlay_active_set_id', String(existingSet(services, asRecord(body).setId)));
    services.connectionManager.playOpenSet();
    overlayPush.relayNotify();
    response.json({ success: true });
  });

  /** Stores what the change gives; the rest of the account's looks stays. */
  function changeAccountLooks(change: (looks: AccountOverlaySettings) => object): AccountOverlaySettings {
    const looks = db.getAccountOverlaySettings(account.LOCAL_STREAMER_ID);
    const stored = db.setAccountOverlaySettings(account.LOCAL_STREAMER_ID, { ...looks, ...change(looks) });
    if (!stored) throw httpError(409, 'アカウントが未確定のため保存できません');
    overlayPush.relayNotify();
    return stored;
  }

  app.put('/api/overlay/account-rankings', requireAuth, ({ body }, response) => {
    const { metric, settings } = asRecord(body);
    const { rankings } = changeAccountLooks((looks) => ({
      rankings: { ...looks.rankings, ...(isRecord(settings) && { [metricOf(metric)]: settings }) },
    }));
    response.json({ success: true, rankings });
  });

  app.put('/api/overlay/my-screen', requireAuth, ({ body }, response) => {
    const { aspect, items } = asRecord(body);
    const slot = screenSlot(services, body);
    const { myScreens } = changeAccountLooks((looks) => ({
      myScreens: looks.myScreens.map((screen, at) => (at === slot ? { aspect, items } : screen)),
    }));
    response.json({ success: true, slot, screen: myScreens[slot] });
  });

  app.put('/api/overlay/my-screen-active', requireAuth, ({ body }, response) => {
    const slot = screenSlot(services, body);
    const { myScreenActive } = changeAccountLooks(() => ({ myScreenActive: slot }));
    response.json({ success: true, myScreenActive });
  });

  app.get('/api/overlay/relay-status', requireAuth, uncached, (_request, response) => {
    response.json(services.relay.getStatus());
  });

  app.get('/api/images/manifest', requireAuth, async (_request, response) => {
    const manifest = await services.images.getMergedImageManifest();
    if (manifest.images.length === 0) throw httpError(404, 'manifest not found');
    response.json(manifest);
  });

  app.get('/api/streamer/profile', requireAuth, (_request, response) => {
    const id = account.LOCAL_STREAMER_ID;
    const profile = id === null ? null : db.getStreamerProfile(id);
    if (!profile) throw httpError(404, 'ユーザーが見つかりません');
    response.json({ ...profile, ...(config.AUTH_EMAIL && { email: config.AUTH_EMAIL }) });
  });

  app.get('/api/plugin-sets', requireAuth, (_request, response) => {
    const entry = (serverKey: string | null) => ({
      serverKey,
      name: serverKey ?? '共通',
      description: '',
      actions: [],
    });
    response.json([null, ...services.serverFolders.listPluginSetKeys()].map(entry));
  });
}

function existingSet({ db }: Pick<Services, 'db'>, asked: unknown): number {
  const id = numberOr(asked, 0);
  if (db.getActionSetById(id)) return id;
  throw httpError(404, 'セットが見つかりません');
}

export function existingProfile({ db }: Pick<Services, 'db'>, asked: unknown): OverlayProfile {
  const profile = db.getOverlayProfileById(numberOr(asked, 0));
  if (profile) return profile;
  throw httpError(404, 'プロファイルが見つかりません');
}

function screenSlot({ db }: Pick<Services, 'db'>, body: unknown): number {
  const slot = numberOr(asRecord(body).slot, -1);
  if (Number.isInteger(slot) && slot >= 0 && slot < db.MY_SCREEN_SLOTS) return slot;
  throw httpError(400, '枠の指定が不正です');
}

function trimmed(name: unknown): string {
  return textOf(name ?? '').trim();
}
