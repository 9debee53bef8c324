import type { Express } from 'express';
import type { WebFlag } from '../../../src/rules/editor/rules.ts';
import { asRecord } from '../../../src/rules/values.ts';
import { notFound } from '../answers.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';

/** The streamer's categories of rules. */
export function mountFlags(app: Express, data: StreamerData): void {
  const inOrder = () => data.rows('flags').sort((a, b) => Number(a.sort_order) - Number(b.sort_order));
  const flag = ({ id, name, color }: SiteRow) => ({ id, name, color }) as WebFlag;
  const flagOf = (id: string) => data.rows('flags').find((row) => String(row.id) === id);

  app.get('/api/web/flags', (_request, response) => {
    response.json({ flags: inOrder().map(flag) });
  });
  app.post('/api/web/flags', ({ body: { name, color } }, response) => {
    const id = data.newId('flags');
    data.save('flags', { id, name, color, sort_order: Number(inOrder().at(-1)?.sort_order ?? 0) + 1 });
    response.json({ flag: { id, name, color } });
  });
  app.post('/api/web/flags/reorder', ({ body: { ids } }, response) => {
    for (const [place, id] of ids.entries()) data.save('flags', { id, sort_order: place + 1 });
    response.json({ success: true });
  });
  app.post('/api/web/flags/:id', ({ params, body: { name, color } }, response) => {
    const row = flagOf(params.id);
    if (!row) return notFound(response);
    data.save('flags', { id: row.id, name, color });
    response.json({ success: true });
  });
  app.delete('/api/web/flags/:id', ({ params }, response) => {
    const row = flagOf(params.id);
    if (!row) return notFound(response);
    for (const rule of data.rows('actions')) {
      const settings = asRecord(rule.params_json);
      if (settings.flagId !== row.id) continue;
      data.save('actions', { id: rule.id, params_json: { ...settings, flagId: null } });
    }
    data.remove('flags', row);
    response.json({ success: true });
  });
}
