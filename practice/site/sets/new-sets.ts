import type { Express, Request } from 'express';
import type { Step } from '../../../src/rules/records.ts';
import { deviceOfSteps } from '../../../src/rules/steps.ts';
import { sentGift } from '../../gifts.ts';
import { firstSlots, notFound } from '../answers.ts';
import { saveSlots } from '../data/first-evening.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';
import { GAMES, gameMessage } from '../games/send-games.ts';
import { addSet } from './set-list.ts';

const GIFTS = ['Rose', 'Finger Heart', 'Doughnut', 'Galaxy'];

/** One press, and a game has a set with a gift for each of its effects. */
export function mountNewSets(app: Express, data: StreamerData): void {
  /** How many streamers have a set of each game, by the keys that the page's cards have. */
  app.get('/api/web/game-popularity', (_request, response) => {
    response.json({ cat: { 2: 14, 3: 3, 'mod:quakefold': 8 }, web: { quillhop: 9 } });
  });

  app.post(['/api/web/games/:id/new-set', '/api/web/send-games/:id/new-set'], (request, response) => {
    const { id } = request.params;
    const game = GAMES.find((one) => one.id === id);
    if (!game) return notFound(response);
    const { name, art, kind, picks = [] } = game;
    const rules = picks.map(({ id: pick, label, time }): FirstRule => {
      const step = { game: id, pick, amount: 1, ...(time && { time }) };
      return kind === 'web'
        ? [label, { ...step, type: 'webgame', target: 'webgame', web: true }]
        : [label, { ...step, type: 'game', ...gameMessage(step) }];
    });
    response.json({
      setId: addGameSet(data, request, { name, thumb_url: art, list_tab: request.body?.tab }, rules),
      name,
    });
  });
}

/** Its name, and what it does. */
export type FirstRule = readonly [name: string, step: Step];

/** Answers the new set's id. */
export function addGameSet(
  data: StreamerData,
  request: Request,
  fields: SiteRow,
  rules: readonly FirstRule[],
): unknown {
  const { name } = fields;
  const { id } = addSet(data, { game_name: name, category_name: name, ...fields });
  saveSlots(data, Number(id), {}, firstSlots(request));
  for (const [place, [rule, step]] of rules.entries()) {
    data.save('actions', {
      id: data.newId('actions'),
      set_id: id,
      name: rule,
      platform: 'tiktok',
      trigger_json: { type: 'gift', data: sentGift(firstGift(place)) },
      device: deviceOfSteps([step]),
      repeat_count: 1,
      sort_order: place + 1,
      enabled: 1,
      params_json: { steps: [step] },
    });
  }
  return id;
}

/** Of the first rules each has another one. */
export function firstGift(place: number): string {
  return GIFTS[place % GIFTS.length] ?? '';
}
