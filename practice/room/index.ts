import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import express from 'express';
import type { LedHosts } from '../preload.ts';
import { createPracticeSwitchbot, type PracticeSwitchbot } from './switchbot.ts';

/** The streamer's room: lamps behind SwitchBot's web service, the wristband and PC games. A page shows it. */
export interface PracticeRoom {
  /** Where the program looks for SwitchBot. */
  hosts: LedHosts;
  url: string;
  switchbot: PracticeSwitchbot;
}

const LINES = 6;

export async function startPracticeRoom(): Promise<PracticeRoom> {
  const switchbot = createPracticeSwitchbot();
  const happened: string[] = [];
  const app = express();
  app.use('/v1.1', switchbot.router);
  app.get('/', (_request, response) => {
    response.type('html').send(readFileSync(join(import.meta.dirname, 'room.html'), 'utf8'));
  });
  app.get('/state', (_request, response) => {
    response.json({ keys: switchbot.keys, devices: switchbot.devices, done: switchbot.done.slice(-LINES), happened });
  });
  app.post('/happened', express.json(), ({ body: { by, what } }, response) => {
    happened.push(`${by}: ${what}`);
    happened.splice(0, happened.length - LINES);
    response.end();
  });
  app.post('/away/:id', ({ params: { id } }, response) => {
    const device = switchbot.devices.find(({ deviceId }) => deviceId === id);
    if (device) device.isAway = !device.isAway;
    response.end();
  });

  const server = createServer(app);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  return { hosts: { 'api.switch-bot.com': port }, url: `http://127.0.0.1:${port}`, switchbot };
}
