import type { Express } from 'express';
import type { SendGame } from '../../../src/rules/editor/games.ts';
import type { Step } from '../../../src/rules/records.ts';
import { siteOf } from '../answers.ts';
import { DECLARATIONS } from './browser-games/declarations.ts';

/** Games that rules can send to: on the streamer's computer, in the browser, and from the creators' store. */
export const GAMES: SendGame[] = [
  {
    id: 'quakefold',
    name: 'Quakefold',
    store: true,
    cover: '/covers/Quakefold',
    art: '/covers/Quakefold',
    tagline: 'ギフトで大地が揺れる',
    pickLabel: '起こすこと',
    amountMax: 50,
    timeMax: 120,
    downloadUrl: 'https://practice.example/quakefold.zip',
    picks: [
      { id: 'tremor', label: '地震', group: '災害', time: 10, icon: '/covers/tremor' },
      { id: 'lava', label: '噴火', group: '災害', time: 20, icon: '/covers/lava' },
      { id: 'repair', label: '修理' },
    ],
    renamed: { quake: 'tremor' },
  },
  {
    id: 'selvedge',
    name: 'Selvedge',
    mod: true,
    art: '/covers/Selvedge',
    tagline: 'ギフトで布がほつれる',
    pickLabel: '起こすこと',
    amountMax: 20,
    picks: [
      { id: 'thread', label: '糸が切れる', icon: '/covers/thread' },
      { id: 'cat', label: '猫が布で遊ぶ', icon: '/covers/cat' },
    ],
  },
  ...Object.entries(DECLARATIONS).map(
    ([id, { name, effects = [] }]): SendGame => ({
      id,
      name,
      kind: 'web',
      pickLabel: '出すもの',
      amountMax: 100,
      overlaysOptional: true,
      picks: effects.map(({ k, label, params }) => ({ id: k, label, ...(params && { params }) })),
    }),
  ),
  {
    id: 'thimblecrow',
    name: 'Thimblecrow',
    store: true,
    web: true,
    cover: '/covers/Thimblecrow',
    amountMax: 10,
    picks: [
      { id: 'cat', label: '猫が来る' },
      { id: 'nap', label: '昼寝する' },
    ],
  },
];

export function mountSendGames(app: Express): void {
  app.get('/api/web/send-games', (request, response) => {
    const address = siteOf(request);
    response.json(
      GAMES.map(({ art, cover, ...game }) => ({
        ...game,
        ...(art && { art: address + art }),
        ...(cover && { cover: address + cover }),
      })),
    );
  });
}

/** Where the game listens, and what it is told. */
export function gameMessage({ game, pick, amount, time }: Step): Step {
  return {
    url: game === 'selvedge' ? 'http://localhost:54321/action/' : 'http://localhost:54320/action/',
    body: { action: pick, amount, ...(time !== undefined && { time }), from: '{viewer}' },
  };
}

/** A rule's step, as it is stored. */
export function toGame(game: string, pick: string): Step {
  const step = { type: 'game', game, pick, amount: 1 };
  return { ...step, ...gameMessage(step) };
}
