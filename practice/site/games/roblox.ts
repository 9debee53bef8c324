import type { Express, Router } from 'express';
import type { RobloxState } from '../../../src/rules/devices/device-records.ts';
import type { Step } from '../../../src/rules/records.ts';
import { tellRoom } from '../../room/tell.ts';
import { siteOf } from '../answers.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { sendCover } from '../media/covers.ts';
import { addGameSet, type FirstRule, firstGift } from '../sets/new-sets.ts';

const CODE_MS = 10 * 60_000;
/** Then the player has typed the code into the game. */
const TYPING_MS = 8_000;
const EGGS = 'fendaro';
const PICKS = [
  { id: 'fendaro-egg', label: '卵を落とす', group: 'Fendaro' },
  { id: 'fendaro-storm', label: '嵐を呼ぶ', group: 'Fendaro' },
  { id: 'jump', label: '大ジャンプ' },
];

/** The line to the streamer's player on Roblox, whose games fetch from the site what they are to do. */
export function mountRoblox(app: Express, data: StreamerData): void {
  let code: RobloxState['code'];
  let link: Pick<RobloxState, 'robloxUserId' | 'linkedAt'> | null = null;

  const enter = () => {
    if (!code) return;
    code = undefined;
    link = { robloxUserId: 4021, linkedAt: Date.now() };
  };
  const state = (address: string): RobloxState => {
    if (code && code.expiresAt < Date.now()) code = undefined;
    const launchData = code && !link ? `?launchData=${code.code}` : '';
    return {
      allowed: true,
      enabled: true,
      picks: PICKS,
      paired: link !== null,
      ...link,
      live: link !== null && Date.now() - Number(link.linkedAt) > TYPING_MS,
      ...(code && { code }),
      launch: { fendaro: `${address}/roblox/fendaro${launchData}` },
    };
  };

  app.get('/api/web/roblox', (request, response) => {
    response.json(state(siteOf(request)));
  });
  app.post('/api/web/roblox/code', (request, response) => {
    code = { code: String(Math.floor(100_000 + Math.random() * 900_000)), expiresAt: Date.now() + CODE_MS };
    setTimeout(enter, TYPING_MS).unref();
    response.json(state(siteOf(request)));
  });
  app.post('/api/web/roblox/unlink', (request, response) => {
    link = null;
    response.json(state(siteOf(request)));
  });
  app.get('/api/web/roblox/default-set', ({ query }, response) => {
    const rows = picksOf(query.game).map(({ label }, place) => ({
      name: label,
      trigger: { type: 'gift', giftName: firstGift(place) },
    }));
    response.json({ rows });
  });
  app.post('/api/web/roblox/new-set', (request, response) => {
    const { game } = request.body;
    const name = game === EGGS ? 'Roblox Fendaro' : 'Roblox Sandpour';
    const rules = picksOf(game).map(
      ({ id: pick, label }): FirstRule => [label, { type: 'roblox', target: 'roblox', pick }],
    );
    response.json({
      setId: addGameSet(data, request, { name, game_name: 'Roblox', category_name: name }, rules),
      name,
    });
  });
  app.post('/api/web/roblox/run', ({ body: { steps, times, label } }, response) => {
    if (!link) {
      response.status(409).json({ error: 'not linked', message: 'Roblox とつながっていません' });
      return;
    }
    for (const { pick } of steps as Step[]) {
      const name = PICKS.find(({ id }) => id === pick)?.label ?? String(pick);
      void tellRoom('Roblox', `${name} ×${times}（${label}）`);
    }
    response.json({ ok: true });
  });
}

function picksOf(game: unknown) {
  return PICKS.filter(({ id }) => id.startsWith(EGGS) === (game === EGGS));
}

/** The game itself, which a browser opens. */
export function mountRobloxGame(open: Router): void {
  open.get('/roblox/icons/:name', ({ params: { name } }, response) => sendCover(response, name, 200, 200));
  open.get('/roblox/:game', ({ params: { game } }, response) => {
    response.type('html').send(`<!doctype html><meta charset="utf-8"><title>${game}</title><p>Roblox（練習用）`);
  });
}
