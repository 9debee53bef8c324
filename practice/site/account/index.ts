import type { Express } from 'express';

/** Small things that the site knows of the streamer, or wants to know. */
export function mountAccount(app: Express): void {
  app.post('/api/web/timezone', (_request, response) => {
    response.json({ success: true });
  });
  app.post('/api/web/ui-lang', (_request, response) => {
    response.json({ success: true });
  });
  app.get('/api/gift-region', ({ query: { timeZone } }, response) => {
    response.json({ region: timeZone === 'Asia/Tokyo' ? 'JP' : 'US' });
  });
  app.post('/api/sub-link', (_request, response) => {
    // The program takes only a safe address, which no stand-in has.
    response.json({ url: 'https://practice.example/live-monitor' });
  });
}
