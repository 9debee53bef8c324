import { join } from 'node:path';
import type { Express, Request, Response, Router } from 'express';
import type { Server } from 'socket.io';
import { bundle } from '../../../scripts/build-pages.ts';
import { NEW_OVERLAYS, type OverlayKind } from '../../../src/rules/overlay/catalogue/kinds.ts';
import { ovById } from '../../../src/rules/overlay/catalogue/shelves.ts';
import { type Platform, platformOf } from '../../../src/rules/platforms.ts';
import { asRecord, numberOr } from '../../../src/rules/values.ts';
import { GIFTS, imageOf } from '../../../src/server/platforms/kick/gifts.ts';
import { picturePath, TIKTOK_GIFTS, YOUTUBE_GIFTS } from '../../gifts.ts';
import { siteOf } from '../answers.ts';
import { isForGuest } from '../data/asking.ts';
import type { StreamerData } from '../data/streamer-data.ts';
import { isProgram, orderProgram } from '../program.ts';
import { TOKEN } from './overlay-pages.ts';

const PAGES = join(import.meta.dirname, '..', '..', 'pages', 'overlay-cards');
const FRESH_SEC = 60;

/** What every account has. The others are still tried out, and this site has nothing of them. */
const offered = (id: unknown): OverlayKind | undefined => {
  const kind = ovById(String(id));
  return kind?.preview ? undefined : kind;
};
const moduleOf = ({ file, id }: OverlayKind) => file ?? id;
const modules = NEW_OVERLAYS.filter(({ preview }) => !preview).map(moduleOf);

/** The overlays that belong to no set: their pages, the modules that say what settings they have, and what is stored. */
export function mountCardPages(open: Router, data: StreamerData): void {
  open.get(`/o/${TOKEN}`, (request, response, next) => {
    const kind = offered(request.query.view);
    if (kind) response.send(cardPage(request, kind, shownSettings(data, kind.id)));
    else next();
  });

  let built: ReturnType<typeof bundle> | undefined;
  open.get('/overlays/:file', async ({ params: { file } }, response, next) => {
    built ??= bundle(['_runtime.ts', '_page.ts', 'page.css'].map((name) => join(PAGES, name)));
    const text = (await built).get(file) ?? moduleText(file.replace(/\.js$/, ''));
    const clock = /^clock-(digital|round)\.svg$/.exec(file);
    if (text) sendFile(response, file, text);
    else if (clock) sendFile(response, file, clockPicture(clock[1] === 'round'));
    else if (file === 'theme-core.js') response.redirect('/theme-core.js');
    else next();
  });
}

/** What the editor asks and changes, and what happens on stream. */
export function mountCards(app: Express, realtime: Server, data: StreamerData): void {
  /** Without a kind, every one. */
  const pagesOf = (kind?: string) => realtime.to(kind ? `card:${kind}` : 'cards');

  app.all('/api/web/overlays/:id{/*rest}', ({ params: { id } }, response, next) => {
    if (offered(id)) next();
    else response.status(404).json({ error: 'unknown overlay' });
  });
  app.get('/api/web/overlays/:id', ({ params: { id } }, response) => {
    response.json({ settings: settingsOf(data, id) });
  });
  app.put('/api/web/overlays/:id', ({ params: { id }, body: { settings } }, response) => {
    data.saveAccount('overlay_cards', { ...data.account('overlay_cards'), [id]: settings });
    pagesOf(id).emit('card:settings', shownSettings(data, id));
    response.json({ success: true });
  });
  // The words that the voice leaves out aren't shown either.
  app.put('/api/web/tts', (_request, response, next) => {
    response.once('finish', () => pagesOf('comment-flow').emit('card:settings', shownSettings(data, 'comment-flow')));
    next();
  });
  app.post('/api/web/overlays/:id/command', ({ params: { id }, body }, response) => {
    pagesOf(id).emit('card:command', body);
    response.json({ ok: true });
  });

  app.get('/api/web/editor-prefs', (_request, response) => {
    // From before one of the bundles was taken apart.
    const favorites = isForGuest() ? [] : ['b-top'];
    response.json({ prefs: { favorites, ...data.account('editor_prefs') } });
  });
  app.put('/api/web/editor-prefs', ({ body: { favorites } }, response) => {
    data.saveAccount('editor_prefs', { favorites });
    response.json({ success: true });
  });

  app.post('/api/web/test-send', async (request, response) => {
    const { kind = 'gift', target, platform, reset, peek, giftOnly: isFromProgram } = request.body;
    // The program has the rankings.
    if (!isFromProgram && !isForGuest() && (!target || target === 'ranking')) {
      await orderProgram(realtime, 'app:test-send', { kind, reset, peek });
    }
    if (reset || peek) {
      response.json({ success: true });
      return;
    }
    const sender = { who: 'テスト', face: `${siteOf(request)}/overlays/art/sample-1.svg` };
    if (kind === 'comment') pagesOf(target).emit('card:test', { is: 'comment', text: 'テストコメント', ...sender });
    else if (kind === 'subscribe') pagesOf(target).emit('card:test', { is: 'subscribe', count: 1, ...sender });
    else pagesOf(target).emit('card:test', { is: 'gift', count: 1, ...testGift(request), ...sender });
    if (kind === 'gift' && !target) {
      const { name: giftName, picture: imageUrl } = testGift(request) ?? {};
      const viewer = { nickname: sender.who, uniqueId: 'test', profilePictureUrl: sender.face, test: true };
      realtime.to('overlays').emit('overlay:gift', { ...viewer, giftName, imageUrl, count: 1 });
    }
    response.json({ success: true, platform: platformOf(platform) });
  });

  realtime.on('connection', (socket) => {
    const { card } = socket.handshake.query;
    if (card) socket.join(['cards', `card:${card}`]);
    if (!isProgram(socket)) return;

    const tell = (event: object, viewer: Record<string, unknown>) =>
      realtime.to('cards').emit('card:event', {
        ...event,
        who: viewer.nickname || viewer.uniqueId,
        face: viewer.profilePictureUrl,
      });
    socket.on('gift:received', (gift) => {
      const { giftName: name, imageUrl: picture, diamondCount, count } = gift;
      tell({ is: 'gift', name, picture, coins: numberOr(diamondCount, 0), count }, gift);
    });
    socket.on('comment:received', (comment) => tell({ is: 'comment', text: comment.comment }, comment));
    socket.on('subscribe:received', (sub) => tell({ is: 'subscribe', count: sub.count }, sub));
    socket.on('live:follow', (viewer) => tell({ is: 'follow' }, viewer));
    socket.on('live:likes', ({ people }) => {
      for (const person of people) tell({ is: 'like', count: person.count }, person);
    });
  });
}

const settingsOf = (data: StreamerData, kind: string) => asRecord(data.account('overlay_cards')[kind]);
const shownSettings = (data: StreamerData, kind: string) => ({
  ...settingsOf(data, kind),
  ...(kind === 'comment-flow' && { ngWords: data.account('tts').ngWords }),
});

function moduleText(name: string): string | undefined {
  if (name === '_kit') return 'window.OverlayKit = true;';
  return modules.includes(name) ? `OverlayRuntime.register(${JSON.stringify(name)});` : undefined;
}

function sendFile(response: Response, file: string, text: string | Uint8Array) {
  response
    .set('Cache-Control', `max-age=${FRESH_SEC}`)
    .type(file)
    .send(typeof text === 'string' ? text : Buffer.from(text));
}

/** Also framed by the editor, which has it from another place: only files that both have stand here without the site. */
function cardPage(request: Request, kind: OverlayKind, settings: object): string {
  const card = {
    kind: kind.id,
    site: siteOf(request),
    token: TOKEN,
    isPreview: request.query.preview === '1',
    settings,
    gifts: giftsOf(siteOf(request)),
  };
  const scripts = ['theme-core', '_runtime', ...(kind.id.startsWith('kit-') ? ['_kit'] : []), moduleOf(kind), '_page'];
  return `<!doctype html>
<html lang="ja">
<meta charset="utf-8">
<title>${kind.name}</title>
<link rel="stylesheet" href="/theme-core.css">
<link rel="stylesheet" href="/overlays/page.css">
<body>
<script>window.__CARD = ${JSON.stringify(card).replaceAll('<', '\\u003c')};</script>
${scripts.map((name) => `<script src="/overlays/${name}.js"></script>`).join('\n')}
</body>
</html>`;
}

interface Gift {
  name: string;
  coins: number;
  picture: string;
}

function giftsOf(site: string): Record<Platform, Gift[]> {
  const drawn = (picture: string) => site + picturePath(picture);
  return {
    tiktok: TIKTOK_GIFTS.map(({ name, coins, picture }) => ({ name, coins, picture: drawn(picture) })),
    youtube: YOUTUBE_GIFTS.map(({ name, jewels, picture }) => ({ name, coins: jewels, picture: drawn(picture) })),
    twitch: [1, 100, 1000, 5000].map((coins) => ({ name: `Cheer${coins}`, coins, picture: drawn('💎') })),
    kick: GIFTS.map(({ id, name, coins }) => ({ name, coins, picture: site + imageOf(id, name) })),
  };
}

/** The one that was asked for, else the cheapest that costs as much as it should. */
function testGift(request: Request): Gift | undefined {
  const { giftName: name, giftCoins: coins = 1, wantCoins = 1, platform } = request.body;
  const site = siteOf(request);
  const all = giftsOf(site);
  const known = Object.values(all).flat();
  if (name) return known.find((gift) => gift.name === name) ?? { name, coins, picture: site + picturePath('🎁') };
  const gifts = all[platformOf(platform)].sort((a, b) => a.coins - b.coins);
  return gifts.find((gift) => gift.coins >= wantCoins) ?? gifts.at(-1);
}

function clockPicture(isRound: boolean): string {
  const face = isRound
    ? '<circle cx="80" cy="45" r="38"/><path d="M80 45V20M80 45l16 10"/>'
    : '<rect x="14" y="16" width="132" height="58" rx="8"/><path d="M36 32v26M58 32h18v13H58v13h18M84 36v2M84 52v2M96 32v13h18M114 32v26M126 32v26"/>';
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 90" fill="none" stroke="#e9e6df" stroke-width="5">${face}</svg>`;
}
