import type { Express } from 'express';
import { sendCover } from './covers.ts';

/** What sets are made from. */
export function mountCategories(app: Express): void {
  app.get('/api/web/categories/:id/icon', ({ params: { id } }, response) => sendCover(response, id, 200, 200));
  app.get('/api/web/categories/:id/poster', ({ params: { id } }, response) => sendCover(response, id, 480, 240));
}
