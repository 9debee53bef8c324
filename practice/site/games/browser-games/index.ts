import { join } from 'node:path';
import type { Express, Router } from 'express';
import type { Server } from 'socket.io';
import { renderSVG } from 'uqr';
import { bundle } from '../../../../scripts/build-pages.ts';
import { matchActions, planRuns, type TriggerData } from '../../../../src/rules/matching/trigger-match.ts';
import { numberOr } from '../../../../src/rules/values.ts';
import { notFound, siteOf } from '../../answers.ts';
import { answerGuest } from '../../data/asking.ts';
import type { StreamerData } from '../../data/streamer-data.ts';
import { sendCover } from '../../media/covers.ts';
import { GUEST_TOKEN, isToken, TOKEN } from '../../overlays/overlay-pages.ts';
import { isProgram } from '../../program.ts';
import { followSetInUse } from '../../sets/set-in-use.ts';
import { COUNTER, mountCounter } from './counter.ts';
import { DECLARATIONS, MULTIPLAYER } from './declarations.ts';
import { followFrames } from './frame-page.ts';
import { mountPhoneRules, phoneRules } from './phone-rules.ts';
import { rulesFor, saveSettings, settingsOf, shownRules } from './stored.ts';
import { windowsOf } from './windows.ts';

const PAGES = join(import.meta.dirname, '..', '..', '..', 'pages', 'browser-games');
const SCRIPTS = ['gift-list-core', 'font-core', 'game', 'counter'];

/** The games themselves, as a browser opens them. */
export function mountGamePages(open: Router): void {
  let built: ReturnType<typeof bundle> | undefined;
  open.get('/:file.js', async ({ params: { file } }, response, next) => {
    if (!SCRIPTS.includes(file)) return next();
    built ??= bundle(SCRIPTS.map((name) => join(PAGES, `${name}.ts`)));
    response.type('js').send(Buffer.from((await built).get(`${file}.js`) ?? ''));
  });

  open.get('/m/qr.svg', (request, response) => response.type('svg').send(renderSVG(`${siteOf(request)}/m`)));
  open.get('/mobile-thumbs/:name', (_request, response) => sendCover(response, 'Quillhop', 480, 240));

  open.get('/:game{/:file}', ({ params: { game, file }, query }, response, next) => {
    const declaration = DECLARATIONS[game];
    if (!declaration) return next();
    if (file === 'game.json') return response.json(declaration);
    if (file === 'preview.png') return sendCover(response, `${declaration.name} `, 540, 960);
    if (file?.startsWith('thumb.')) return sendCover(response, declaration.name, 480, 240);
    if (game === MULTIPLAYER || (file && file !== 'press.html')) return next();
    const page = {
      game,
      declaration,
      // Without the token it is anybody's game, and gets no gifts.
      token: isToken(query.token) ? String(query.token) : '',
      isPc: query.dev === 'pc',
      isPreview: query.preview === '1',
      isPressPage: file === 'press.html',
    };
    response.type('html').send(`<!doctype html>
<html lang="ja">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${declaration.name}（練習用）</title>
<body>
<script>window.__GAME = ${JSON.stringify(page).replaceAll('<', '\\u003c')};</script>
<script src="/font-core.js"></script>
<script src="/gift-list-core.js"></script>
<script src="/${game === COUNTER ? 'counter' : 'game'}.js"></script>
</body>
</html>`);
  });
}

/** What the editor asks and changes, and what viewers do in the games. */
export function mountBrowserGames(app: Express, realtime: Server, data: StreamerData): void {
  const { ofGames: setInUse } = followSetInUse(realtime, data);
  const stateOf = (game: string, isPc: boolean) => {
    const set = setInUse();
    return { settings: settingsOf(data, game, set, isPc), rules: shownRules(data, game, set) };
  };
  const tellPages = (game: string) => {
    for (const look of ['pc', 'phone'])
      realtime.to(`${windowsOf(game)}:${look}`).emit('game:state', stateOf(game, look === 'pc'));
  };

  const tellFrames = followFrames(realtime);
  app.get('/api/web/games/:game/set/:set', ({ params: { game, set }, query }, response) => {
    if (!DECLARATIONS[game]) return notFound(response);
    response.json({
      settings: settingsOf(data, game, set, query.dev === 'pc'),
      rules: phoneRules(data, game, set),
      previewRules: shownRules(data, game, set),
    });
  });
  app.put('/api/web/games/:game/set/:set', ({ params: { game, set }, query, body }, response) => {
    if (!DECLARATIONS[game]) return notFound(response);
    saveSettings(data, game, set, query.dev === 'pc', body.settings ?? {});
    tellPages(game);
    tellFrames(game, set, settingsOf(data, game, set, false));
    response.json({ success: true });
  });

  /** What a game is set to without any set, its rules included. */
  const OWN = 'own';
  app.get('/api/web/games/:game', ({ params: { game } }, response) => {
    if (DECLARATIONS[game]) response.json({ settings: settingsOf(data, game, OWN, false) });
    else notFound(response);
  });
  app.put('/api/web/games/:game', ({ params: { game }, body }, response) => {
    if (!DECLARATIONS[game]) return notFound(response);
    saveSettings(data, game, OWN, false, body.settings ?? {});
    response.json({ success: true });
  });

  mountPhoneRules(app, realtime, data, tellPages);

  const counter = mountCounter(app, realtime, data, setInUse);

  /** By the pages that are open. */
  let shownSet: unknown;
  realtime.on('connection', (socket) => {
    const { game, token, look } = socket.handshake.query;
    const begin = () => {
      if (typeof game !== 'string') return;
      socket.join([windowsOf(game), `${windowsOf(game)}:${look}`]);
      socket.emit('game:state', stateOf(game, look === 'pc'));
    };
    if (token === GUEST_TOKEN) answerGuest(begin);
    if (token === TOKEN) {
      begin();
      if (game === COUNTER) counter.follow(socket);
    }
    if (!isProgram(socket)) return;

    socket.on('overlay:update', () => {
      if (shownSet === setInUse()) return;
      shownSet = setInUse();
      for (const id of Object.keys(DECLARATIONS)) tellPages(id);
      counter.tell();
    });

    const play = (kind: string, event: TriggerData, viewer: Readonly<Record<string, unknown>>) => {
      for (const id of Object.keys(DECLARATIONS)) {
        const rules = rulesFor(data, id, setInUse()).filter(({ enabled }) => enabled);
        for (const rule of matchActions(rules, kind, event)) {
          const { times } = planRuns(rule, event);
          for (const step of rule.steps ?? []) {
            if (step?.type !== 'webgame' || step.game !== id) continue;
            const amount = times * numberOr(step.amount, 1);
            realtime.to(windowsOf(id)).emit('game:effect', {
              pick: step.pick,
              sound: rule.sound,
              amount,
              who: viewer.nickname || viewer.uniqueId || 'だれか',
              face: viewer.profilePictureUrl,
            });
            if (id === COUNTER) counter.countGift(String(step.pick), amount);
          }
        }
      }
    };
    socket.on('gift:received', (gift) => {
      const { giftName, giftId, count: giftCount, diamondCount, platform } = gift;
      play('gift', { giftName, giftId: giftId || null, giftCount, diamondCount, platform }, gift);
    });
    socket.on('live:follow', (viewer) => play('follow', { followCount: 1, followCurTotal: 1 }, viewer));
  });
}
