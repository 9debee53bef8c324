import type { Express } from 'express';
import { asRecord, clamp } from '../../rules/values.ts';
import type { Services } from '../services.ts';

/** Whether roulettes sound, and how loud: 0 is a choice, silent. */
export interface RouletteSound {
  enabled: boolean;
  volume: number;
}

const DEFAULT_VOLUME = 70;

export function rouletteSound({ db }: Pick<Services, 'db'>): RouletteSound {
  const volume = Number.parseInt(db.getSetting('roulette_sfx_volume') ?? '', 10);
  return {
    enabled: db.getSetting('roulette_sfx_enabled') !== '0',
    volume: Number.isNaN(volume) ? DEFAULT_VOLUME : clamp(volume, 0, 100),
  };
}

export function mountRouletteSound(app: Express, services: Pick<Services, 'db' | 'gate'>): void {
  const { requireAuth } = services.gate;
  app.get('/api/roulette/sound', requireAuth, (_request, response) => {
    response.json(rouletteSound(services));
  });
  app.post('/api/roulette/sound', requireAuth, ({ body }, response) => {
    const { enabled, volume } = asRecord(body);
    if (typeof enabled === 'boolean') services.db.setSetting('roulette_sfx_enabled', enabled ? '1' : '0');
    if (typeof volume === 'number' && Number.isFinite(volume)) {
      services.db.setSetting('roulette_sfx_volume', clamp(Math.round(volume), 0, 100));
    }
    response.json({ success: true });
  });
}
