import { join } from 'node:path';
import type { Router } from 'express';
import type { Server } from 'socket.io';
import { bundle } from '../../../../scripts/build-pages.ts';
import type { GameValues } from '../../../../src/rules/editor/browser-games.ts';
import { fillPage } from '../../../../src/server/lib/page.ts';
import type { StreamerData } from '../../data/streamer-data.ts';
import { isToken } from '../../overlays/overlay-pages.ts';
import { DECLARATIONS } from './declarations.ts';
import { settingsOf } from './stored.ts';

const SCRIPT = join(import.meta.dirname, '..', '..', '..', 'pages', 'game-frame', 'game-frame.ts');
const PAGE = `<!doctype html>
<html lang="ja">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>ゲームとオーバーレイ（練習用）</title>
<!--__BOOT__-->
</head>
<body>
<script src="/game-frame/page.js"></script>
</body>
</html>`;

/** A game with overlays around it, for a phone that streams its own screen. */
export function mountFramePage(open: Router, data: StreamerData): void {
  let built: ReturnType<typeof bundle> | undefined;
  open.get('/game-frame/page.js', async (_request, response) => {
    built ??= bundle([SCRIPT]);
    response.type('js').send(Buffer.from((await built).get('game-frame.js') ?? ''));
  });

  open.get('/game-frame/:game', ({ params: { game }, query: { token, set, auto } }, response, next) => {
    if (!DECLARATIONS[game] || !isToken(token)) return next();
    const values = settingsOf(data, game, set, false);
    // Whoever comes from the list of sets doesn't know whether there is anything around the game.
    if (auto && (values.frOn !== true || values.frPlace !== 'frame'))
      return response.redirect(`/${game}/?token=${token}`);
    const page = { __FRAME: { game, set: String(set), token: String(token), values } };
    response.set('cache-control', 'no-store').send(fillPage(PAGE, page, {}));
  });
}

/** A page that is open shows each change at once. */
export function followFrames(realtime: Server): (game: string, set: string, values: GameValues) => void {
  realtime.on('connection', (socket) => {
    const { frame, overlay } = socket.handshake.query;
    if (frame && isToken(overlay)) socket.join(`frame:${frame}`);
  });
  return (game, set, values) => realtime.to(`frame:${set}/${game}`).emit('frame:values', values);
}
