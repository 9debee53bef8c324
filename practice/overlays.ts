/**
 * Overlays to look at, without a server or a live: `npx node practice/overlays.ts`. The page has every overlay over a
 * game's picture, every setting, and buttons for what happens on stream. Sources are built at each request, and what a
 * changed source belongs to is loaded anew.
 */
import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { readFileSync, watch } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import express from 'express';
import { Server } from 'socket.io';
import { bundle, pageFiles } from '../scripts/build-pages.ts';
import { normalizeRankBlock } from '../src/rules/overlay/account-overlay.ts';
import {
  type LocalOverlayPayload,
  type RankingMetric,
  type RankingViewer,
  TOTAL_OF,
} from '../src/rules/overlay/overlay-payload.ts';
import { normalizeSetSettings, RANKING, SPEC } from '../src/rules/overlay/overlay-settings.ts';
import { asRecord } from '../src/rules/values.ts';
import { fillPage } from '../src/server/lib/page.ts';
import { overlayPageFile } from '../src/server/overlay/overlay-page.ts';
import { SAMPLE_ITEM_KEYS, SAMPLE_ROULETTE, sampleActions, sampleViewers } from './overlays/samples.ts';

const ROOT = join(import.meta.dirname, '..');
/** The scripts with which other hosts draw what our own pages show. */
const CORES: Record<string, string[]> = {
  'gift-list': ['overlay', 'roulette'],
  ranking: ['ranking'],
  'smart-bar': ['smartbar'],
};
/** The streaming software writes this into every new browser source, after the page's own styles. */
const SOURCE_STYLE = '<style>body { background-color: rgba(0, 0, 0, 0); margin: 0px auto; overflow: hidden; }</style>';

export interface OverlayPractice {
  url: string;
  /** Changes settings by their keys, and what is shown: `rows`, and `now` (ms) for themes with a season. */
  set(changes: Readonly<Record<string, unknown>>): void;
  /** What happens on stream: the buttons of the page. */
  act: Record<Act, () => void>;
  /** Resolves when a page next reports that a roulette's light has landed. */
  nextLanding(): Promise<void>;
  close(): Promise<void>;
}

const ACTS = ['gift', 'again', 'like', 'follow', 'push', 'spin', 'spinItems', 'multiplier', 'reset'] as const;
export type Act = (typeof ACTS)[number];

export async function startOverlayPractice(port = 0): Promise<OverlayPractice> {
  const app = express();
  const server = createServer(app);
  const realtime = new Server(server);

  const shown: Record<string, unknown> = { rows: 27, now: null, spinSeconds: 8 };
  const startedAt = Date.now() - 3_725_000;
  let viewers = sampleViewers();
  let lastGift = { viewer: 0, gift: 0, count: 0 };
  let giftMultiplier: LocalOverlayPayload['giftMultiplier'] = null;
  const live = { follows: 128, coins: 23_480, likes: 15_203, win: 2, progress: 41.5 };

  function payload(): LocalOverlayPayload {
    const settings = normalizeSetSettings(shown);
    const rankBlock = normalizeRankBlock(shown);
    return {
      settings: { ...settings, rouletteItems: [SAMPLE_ROULETTE] },
      actions: sampleActions(Number(shown.rows)),
      metrics: {
        'tiktok.uptimeSec': Math.floor((Date.now() - startedAt) / 1000),
        'tiktok.follows': live.follows,
        'tiktok.coins': live.coins,
        'tiktok.likes': live.likes,
        winCurrent: live.win,
        goalCurrent: null,
        frameW: 10,
        frameH: 6,
        progress: live.progress,
      },
      giftMultiplier: giftMultiplier && giftMultiplier.untilTs > Date.now() ? giftMultiplier : null,
      viewerStats: ranked('gift'),
      rankingViewers: { gift: ranked('gift'), like: ranked('like'), comment: ranked('comment') },
      rankingSettings: { gift: rankBlock, like: rankBlock, comment: rankBlock },
    };
  }

  function ranked(metric: RankingMetric): RankingViewer[] {
    return viewers.toSorted((a, b) => b[TOTAL_OF[metric]] - a[TOTAL_OF[metric]]);
  }

  const landings = new EventEmitter();
  const push = () => realtime.emit('overlay:update', payload());
  const draw = (choices: number) => Math.floor(Math.random() * choices);

  function give() {
    const row = sampleActions(24)[lastGift.gift];
    const viewer = viewers[lastGift.viewer];
    if (!row || !viewer) return;
    const coins = (row.coins ?? 1) * lastGift.count;
    viewer.giftTotal += coins;
    live.coins += coins;
    realtime.emit('overlay:gift', {
      // This one comes from a region with another name for it.
      giftName: row.giftName === 'バラ' ? 'Rose' : row.giftName,
      giftId: row.triggerData.giftId,
      imageUrl: row.giftImg,
      count: lastGift.count,
      ...senderOf(viewer),
    });
    push();
  }

  function happen(triggerType: string, ruleName: string) {
    const row = sampleActions(36).find(({ name }) => name === ruleName);
    const viewer = viewers[draw(viewers.length)];
    if (!row || !viewer) return;
    if (triggerType === 'like') {
      viewer.likeTotal += 50;
      live.likes += 50;
    } else {
      live.follows += 1;
    }
    realtime.emit('overlay:feed', { triggerType, name: row.name, count: row.count, ...senderOf(viewer) });
    push();
  }

  function spin(eligible: string[]) {
    const resultGiftName = eligible[draw(eligible.length)];
    const seconds = Number(shown.spinSeconds);
    realtime.emit('roulette:spin', { spinId: randomUUID(), rouletteId: 12, resultGiftName, eligible, seconds });
  }

  const act: OverlayPractice['act'] = {
    gift() {
      lastGift = { viewer: draw(viewers.length), gift: draw(24), count: 1 + draw(3) };
      give();
    },
    again: give,
    like: () => happen('like', 'みんなで牛'),
    follow: () => happen('follow', 'ようこそ花火'),
    push() {
      live.likes += 1 + draw(40);
      live.win += draw(3) - 1;
      live.progress = (live.progress + 7.3) % 100;
      push();
    },
    spin: () => spin(sampleActions(Math.min(24, Number(shown.rows))).flatMap(({ giftName }) => giftName ?? [])),
    spinItems: () => spin(SAMPLE_ITEM_KEYS),
    multiplier() {
      const targets = { action: true, coin: false, ranking: false };
      giftMultiplier = { factor: 2 + draw(3), untilTs: Date.now() + 30_000, leftMs: 30_000, targets };
      push();
    },
    reset() {
      viewers = sampleViewers();
      giftMultiplier = null;
      push();
    },
  };
  const set: OverlayPractice['set'] = (changes) => {
    Object.assign(shown, changes);
    push();
  };

  // The pages

  const page = (file: string) => readFileSync(join(ROOT, 'practice/overlays', file), 'utf8');
  app.get('/', (_req, res) => res.send(page('control.html')));
  app.get('/stage', (_req, res) => res.send(page('stage.html')));
  app.get('/overlay', ({ query }, res) => {
    const html = readFileSync(join(ROOT, 'views', overlayPageFile(query.view)), 'utf8');
    const boot = payload();
    const globals = {
      __OVERLAY_BOOT: boot,
      ...(query.view === 'ranking' && { __RANK_SETTINGS: boot.rankingSettings.gift }),
    };
    res.send(asSource(fillPage(html, globals, {})));
  });

  /** As another host has it: its elements and our cores, and nothing else that our own pages bring. */
  app.get('/bare', ({ query }, res) => {
    const html = readFileSync(join(ROOT, 'views', overlayPageFile(query.view)), 'utf8');
    const ofHost = html.replace(/<script src="\/([\w-]+)-page\.js"><\/script>/, (_, overlay) =>
      (CORES[overlay] ?? []).map((core) => `<script src="/${core}-core.js"></script>`).join(''),
    );
    res.send(asSource(ofHost.replace('</body>', () => `${page('bare-host.html')}</body>`)));
  });

  function asSource(html: string): string {
    const now = typeof shown.now === 'number' ? `<script>window.__QVR_THEME_NOW = ${shown.now};</script>` : '';
    return html.replace('<head>', `<head>${now}`).replace('</head>', `${SOURCE_STYLE}</head>`);
  }

  // The data routes, which another host doesn't have

  app.use('/api', (req, res, next) => {
    if (new URL(req.get('referer') ?? 'http://none').pathname === '/bare') res.status(404).end();
    else next();
  });
  app.get('/api/overlay/data', (_req, res) => res.json(payload()));
  app.get('/api/overlay/ranking', ({ query }, res) => {
    const metric = query.metric === 'like' || query.metric === 'comment' ? query.metric : 'gift';
    const { rankingSettings } = payload();
    const viewerStats = ranked(metric).slice(0, Math.min(12, Number(query.limit) || 6));
    res.json({ setId: 1, settings: rankingSettings[metric], viewerStats });
  });

  // Files

  /** What was sent of each built file, to see which ones a change reaches. */
  const sent = new Map<string, string>();
  app.get('/:file', async ({ params: { file } }, res, next) => {
    const source = pageFiles().get(file);
    if (!source) {
      // Somebody may write it while the page waits.
      if (/\.(js|css)$/.test(file)) sent.set(file, '');
      return next();
    }
    const text = await built(file, source);
    sent.set(file, text);
    res.type(file).set('Cache-Control', 'no-store').send(text);
  });
  app.get('/art/:emoji.svg', ({ params: { emoji } }, res) => {
    const letter = emoji.replace(/[<&]/g, '');
    // The mark at its end asks for the coloured form: some emoji are black letters without it.
    res
      .type('svg')
      .send(
        `<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128" viewBox="0 0 128 128"><text x="64" y="100" text-anchor="middle" font-size="100">${letter}\ufe0f</text></svg>`,
      );
  });
  app.use(express.static(join(ROOT, 'public')));

  // The page with the buttons

  app.get('/settings', (_req, res) => {
    const { settings, rankingSettings } = payload();
    const values: Record<string, unknown> = { ...settings, ...rankingSettings.gift, ...shown };
    const firstOfBar = SPEC.findIndex(({ key }) => key === 'barBgColor');
    const firstOfRanking = SPEC.findIndex(({ key }) => key === RANKING[0].key);
    const rows = SPEC.slice(0, firstOfRanking + RANKING.length).map((row, index) => ({
      ...row,
      value: values[row.key],
      group: index < firstOfBar ? 'Gift list' : index < firstOfRanking ? 'Smart bar' : 'Ranking',
    }));
    res.json(rows);
  });
  realtime.on('connection', (socket) => {
    if (socket.handshake.query.overlay) socket.emit('overlay:update', payload());
    socket.on('roulette:landed', () => {
      realtime.emit('practice:landed');
      landings.emit('landed');
    });
    socket.on('practice:set', (changes) => set(asRecord(changes)));
    socket.on('practice:act', (name) => act[ACTS.find((one) => one === name) ?? 'push']());
  });

  let rebuild: NodeJS.Timeout | undefined;
  const watchers = ['src/pages', 'src/rules', 'views', 'practice/overlays'].map((folder) =>
    watch(join(ROOT, folder), { recursive: true }, (_event, name) => {
      clearTimeout(rebuild);
      rebuild = setTimeout(async () => {
        const changed = name?.endsWith('.html') ? ['.'] : [];
        for (const [file, before] of sent) {
          const source = pageFiles().get(file);
          if (source && (await built(file, source)) !== before) changed.push(file);
        }
        if (changed.length > 0) realtime.emit('practice:changed', changed);
      }, 80);
    }),
  );

  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    set,
    act,
    async nextLanding() {
      await once(landings, 'landed');
    },
    async close() {
      clearTimeout(rebuild);
      for (const watcher of watchers) watcher.close();
      const closed = realtime.close();
      server.closeAllConnections();
      await closed;
    },
  };
}

function senderOf({ viewerId, nickname, avatarUrl }: RankingViewer) {
  return { viewerId, uniqueId: viewerId, nickname, profilePictureUrl: avatarUrl ?? '' };
}

/** One file, so that a mistake in one overlay stops no other. The page then says what is wrong. */
async function built(file: string, source: string): Promise<string> {
  try {
    const files = await bundle([join(ROOT, source)]);
    return new TextDecoder().decode(files.get(file));
  } catch (error) {
    const text = JSON.stringify(error instanceof Error ? error.message : 'build failed').replace(/\\n/g, '\\A ');
    const style = `html::after { content: ${text}; position: fixed; inset: 0; padding: 1em; white-space: pre-wrap; color: #fff; background: #b00c; font: 20px monospace; }`;
    if (file.endsWith('.css')) return style;
    return `document.head.append(Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(style)} }));`;
  }
}

if (import.meta.main) {
  const { url } = await startOverlayPractice(Number(process.env.QVR_PORT) || 0);
  console.log(`Overlays: ${url}`);
}
