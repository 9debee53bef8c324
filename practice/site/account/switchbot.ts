import { setTimeout as sleep } from 'node:timers/promises';
import type { Express } from 'express';
import type { Step } from '../../../src/rules/records.ts';
import { CATALOG } from '../../../src/server/devices/switchbot/catalog.ts';
import type { PracticeSwitchbot } from '../../room/switchbot.ts';
import type { StreamerData } from '../data/streamer-data.ts';

/** The streamer's lamps, as the site reaches them with the keys that it keeps. */
export function mountSwitchbot(app: Express, data: StreamerData, switchbot: PracticeSwitchbot): void {
  const keys = () => data.account('switchbot');
  const config = () => ({ hasToken: Boolean(keys().token), hasSecret: Boolean(keys().secret) });
  const refusal = () => {
    const { token, secret } = keys();
    if (!token || !secret) return { error: 'no_token', message: 'トークンと秘密鍵を先に保存してください' };
    const isRight = token === switchbot.keys.token && secret === switchbot.keys.secret;
    return isRight ? null : { error: 'Unauthorized', message: 'SwitchBot がトークンを受け付けません' };
  };

  app.get('/api/web/switchbot/config', (_request, response) => {
    response.json(config());
  });
  app.post('/api/web/switchbot/config', ({ body }, response) => {
    const typed = Object.fromEntries(Object.entries(body).filter(([, value]) => value));
    data.saveAccount('switchbot', { ...keys(), ...typed });
    response.json({ success: true, ...config() });
  });
  app.post('/api/web/switchbot/config/clear', (_request, response) => {
    data.saveAccount('switchbot', {});
    response.json({ success: true });
  });

  app.get('/api/web/switchbot/catalog', (_request, response) => {
    response.json({ catalog: CATALOG });
  });
  app.use('/api/web/switchbot', (_request, response, next) => {
    const refused = refusal();
    if (refused) response.status(400).json(refused);
    else next();
  });
  app.get('/api/web/switchbot/devices', (_request, response) => {
    const devices = switchbot.devices.map(({ deviceId, deviceName = '', deviceType, infrared = false }) => ({
      deviceId,
      deviceName,
      deviceType,
      infrared,
    }));
    response.json({ devices });
  });
  app.get('/api/web/switchbot/scenes', (_request, response) => {
    response.json({ scenes: switchbot.scenes });
  });
  app.post('/api/web/switchbot/run', async ({ body: { steps, times } }, response) => {
    response.json({ ok: true });
    for (let pass = 0; pass < times; pass++) {
      for (const { type, sec, sceneId, deviceId, command, parameter = 'default' } of steps as Step[]) {
        if (type === 'wait') await sleep(Number(sec) * 1000);
        else if (type === 'scene') switchbot.performScene(String(sceneId));
        else switchbot.perform(String(deviceId), { command: String(command), parameter });
      }
    }
  });
}
