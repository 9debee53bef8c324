import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import express from 'express';
import type { MultiGame } from '../../../../src/rules/editor/games.ts';
import type { Site } from '../../../site.ts';
import { notFound } from '../../answers.ts';
import { visitorOf } from '../../editor/visitor.ts';
import { DECLARATIONS } from '../browser-games/declarations.ts';
import { settingsOf, shownRules } from '../browser-games/stored.ts';

/** Games for several players run at a place of their own: to a browser that is another site. */
export interface MultiplayerPlace {
  games: readonly MultiGame[];
  close(): void;
}

export async function openMultiplayerPlace(): Promise<MultiplayerPlace> {
  const app = express();
  app.get('/:game/', (_request, response) => response.sendFile(join(import.meta.dirname, 'game.html')));
  const server = createServer(app);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const gameOf = (name: string, desc: string, sets: boolean): MultiGame => {
    const id = name.toLowerCase();
    return { id, name, url: `${address}/${id}/`, desc, cover: `/covers/${name}`, sets };
  };
  return {
    games: [
      gameOf('Talvessa', '声まねで競うゲーム。部屋を作ると、視聴者も参加できます', true),
      gameOf('Jostlewick', '視聴者と押し合うゲーム。ギフトは使いません', false),
    ],
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}

/** What the streamer's page asks for them: all of it is about the set that was opened last. */
export function mountMultiplayer({ app, data, token, multiplayer: { games } }: Site): void {
  app.param('multi', (_request, _response, next, id) => next(games.some((game) => game.id === id) ? null : 'route'));

  app.post('/api/web/games/:multi/ticket', (request, response) => {
    if (visitorOf(request.get('cookie'), token) === 'member') {
      response.json({ ticket: String(Math.floor(1000 + Math.random() * 9000)) });
    } else response.status(403).json({ error: 'members only', message: 'ログインが必要です' });
  });
  app.get('/api/web/games/:multi/def', ({ params: { multi } }, response) => {
    const declaration = DECLARATIONS[multi];
    if (declaration) response.json(declaration);
    else notFound(response);
  });
  app.get('/api/web/games/:multi/gift-list', ({ params: { multi }, query }, response) => {
    const { id } = data.account('open_set');
    response.json({
      rules: shownRules(data, multi, id),
      effects: DECLARATIONS[multi]?.effects ?? [],
      settings: settingsOf(data, multi, id, query.dev === 'pc'),
    });
  });
}
