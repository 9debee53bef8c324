import type { Express, Response } from 'express';
import type { WebRoulette } from '../../../src/rules/editor/rules.ts';
import { normalizeRouletteItems } from '../../../src/rules/matching/trigger-match.ts';
import { asList } from '../../../src/rules/values.ts';
import { notFound } from '../answers.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';

/** The roulettes of a set. */
export function mountRoulettes(app: Express, data: StreamerData): void {
  const ofSet = (setId: unknown) =>
    data
      .rows('roulettes')
      .filter(({ set_id }) => String(set_id) === String(setId))
      .sort((a, b) => Number(a.sort_order) - Number(b.sort_order));

  app.get('/api/web/roulettes', ({ query: { setId } }, response) => {
    response.json({
      roulettes: ofSet(setId).map(({ id, name, color, mode = 'gifts', display = 'spin', items, gifts = [] }) => {
        return { id, name, color, mode, display, items: normalizeRouletteItems(items), gifts } as WebRoulette;
      }),
    });
  });
  app.post('/api/web/roulettes', ({ body: { setId, name, color } }, response) => {
    const id = data.newId('roulettes');
    const sort_order = Number(ofSet(setId).at(-1)?.sort_order ?? 0) + 1;
    data.save('roulettes', { id, set_id: Number(setId), name, color, sort_order, gifts: [] });
    response.json({ id, roulette: { id, name, color, gifts: [] } });
  });
  app.post('/api/web/roulettes/reorder', ({ body: { ids } }, response) => {
    for (const [place, id] of ids.entries()) data.save('roulettes', { id, sort_order: place + 1 });
    response.json({ success: true });
  });

  const change = (id: string, response: Response, work: (row: SiteRow) => void) => {
    const row = data.rows('roulettes').find((one) => String(one.id) === id);
    if (!row) return notFound(response);
    work(row);
    response.json({ success: true });
  };
  app.post('/api/web/roulettes/:id', ({ params, body: { items, ...fields } }, response) =>
    change(params.id, response, ({ id }) =>
      data.save('roulettes', { id, ...fields, ...(items && { items: normalizeRouletteItems(items) }) }),
    ),
  );
  app.post('/api/web/roulettes/:id/gift', ({ params, body: { giftName, on } }, response) =>
    change(params.id, response, ({ id, gifts }) => {
      const others = asList(gifts).filter((name) => name !== giftName);
      data.save('roulettes', { id, gifts: on ? [...others, giftName] : others });
    }),
  );
  app.delete('/api/web/roulettes/:id', ({ params }, response) =>
    change(params.id, response, (row) => data.remove('roulettes', row)),
  );
}
