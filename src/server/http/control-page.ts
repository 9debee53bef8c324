import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Express } from 'express';
import type { Services } from '../services.ts';

/** A plain page for everything that works, in the editor's place until there is one. */
export function mountControlPage(app: Express, services: Pick<Services, 'config' | 'db' | 'gate'>): void {
  app.get(['/', '/web-editor'], services.gate.requireAuth, (request, response) => {
    const { streamerId } = request.session;
    const profile = streamerId === undefined ? null : services.db.getStreamerProfile(streamerId);
    // It stands in a script element, which nothing but a "<" can end.
    const saved = JSON.stringify(profile ?? {}).replaceAll('<', '\\u003c');
    const page = readFileSync(join(services.config.PROGRAM_DIR, 'views', 'control.html'), 'utf8');
    response.type('html').send(page.replace('"{saved}"', () => saved));
  });
}
