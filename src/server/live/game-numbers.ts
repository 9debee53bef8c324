import type { Express } from 'express';
import { textOf } from '../../rules/text.ts';
import { asRecord } from '../../rules/values.ts';
import type { Services } from '../services.ts';
import { GAME_COUNT_URL } from './metrics.ts';

/** Where games and Minecraft plugins on this machine report their numbers. They have no login. */
export function mountGameNumbers(app: Express, services: Pick<Services, 'config' | 'metrics' | 'overlayData'>): void {
  /** The shown set, when it plays a game that leaves its counts to us. */
  function countingSet(): number | null {
    const setId = services.overlayData.resolveOverlaySetId();
    return setId !== null && services.metrics.gameCountUrl(setId) ? setId : null;
  }

  app.post('/api/metrics', ({ body }, response) => {
    const { op, key, value, game } = asRecord(body);
    if (typeof key !== 'string' || !key || typeof value !== 'number' || !Number.isFinite(value)) {
      response.status(400).json({ error: 'invalid key/value' });
      return;
    }
    if (!GAME_COUNT_URL.has(textOf(game))) {
      services.metrics.reportNumber(key, value, op === 'add');
      response.json({ success: true });
      return;
    }
    const setId = countingSet();
    if (setId === null) {
      response.json({ success: true, ignored: true });
    } else if (op !== 'add' || (key !== 'win' && key !== 'goal')) {
      response.status(400).json({ error: 'invalid game count' });
    } else {
      services.metrics.applyCounterDelta(setId, key, value);
      response.json({ success: true });
    }
  });

  app.get('/api/metrics/game', ({ query }, response) => {
    if (!GAME_COUNT_URL.has(textOf(query.game))) {
      response.status(400).json({ error: 'invalid game' });
      return;
    }
    const setId = countingSet();
    const { AUTH_UI_LANG: lang } = services.config;
    response.json({
      ...(setId === null ? { ignored: true } : services.metrics.countersOf(setId)),
      ...(/^[a-z]{2}$/.test(lang) && lang !== 'ja' && { lang }),
    });
  });
}
