import type { Express } from 'express';
import { deviceOfSteps } from '../../../src/rules/steps.ts';
import { sentGift } from '../../gifts.ts';
import { notFound } from '../answers.ts';
import { saveSlots } from '../data/first-evening.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { GAMES, gameMessage } from '../games/send-games.ts';
import { addSet } from './set-list.ts';

const GIFTS = ['Rose', 'Finger Heart', 'Doughnut', 'Galaxy'];

/** One press, and a game has a set with a gift for each of its effects. */
export function mountNewSets(app: Express, data: StreamerData): void {
  /** How many streamers have a set of each game, by the keys that the page's cards have. */
  app.get('/api/web/game-popularity', (_request, response) => {
    response.json({ cat: { 2: 14, 3: 3, 'mod:quakefold': 8 }, web: { quillhop: 9 } });
  });

  app.post(['/api/web/games/:id/new-set', '/api/web/send-games/:id/new-set'], ({ params: { id }, body }, response) => {
    const game = GAMES.find((one) => one.id === id);
    if (!game) return notFound(response);
    const { name, art, kind, picks = [] } = game;
    const set = addSet(data, { name, game_name: name, category_name: name, thumb_url: art, list_tab: body?.tab });
    saveSlots(data, Number(set.id), {});
    for (const [place, { id: pick, label, time }] of picks.entries()) {
      const step = { game: id, pick, amount: 1, ...(time && { time }) };
      const steps =
        kind === 'web'
          ? [{ ...step, type: 'webgame', target: 'webgame', web: true }]
          : [{ ...step, type: 'game', ...gameMessage(step) }];
      data.save('actions', {
        id: data.newId('actions'),
        set_id: set.id,
        name: label,
        platform: 'tiktok',
        trigger_json: { type: 'gift', data: sentGift(GIFTS[place % GIFTS.length] ?? '') },
        device: deviceOfSteps(steps),
        repeat_count: 1,
        sort_order: place + 1,
        enabled: 1,
        params_json: { steps },
      });
    }
    response.json({ setId: set.id, name });
  });
}
