import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Express, Response } from 'express';
import { packDocument } from '../../../src/server/sets/share-codes/text.ts';
import { sentGift } from '../../gifts.ts';
import { makeWorld } from '../../minecraft/world.ts';
import { makePluginJar, makeZip } from '../../minecraft/zip.ts';
import { notFound } from '../answers.ts';
import { isForGuest } from '../data/asking.ts';
import { daysAgo } from '../data/days.ts';
import type { SiteRow } from '../data/streamer-data.ts';
import { sendCover } from '../media/covers.ts';

/** Games that sets are made for, some of them in kinds. */
const CATEGORIES = [
  { id: 1, parent_id: null, name: 'Minecraft', needs_text: 'Plumivo の PCアプリ\nMinecraft Java版' },
  { id: 2, parent_id: 1, name: 'サバイバル', catch_text: 'ギフトが、味方にも敵にもなる' },
  { id: 3, parent_id: 1, name: 'アスレチック', catch_text: '落ちたら最初から' },
  { id: 4, parent_id: null, name: '雑談', catch_text: 'ゲームなしで、今日から' },
  { id: 5, parent_id: 1, name: '建築' },
  { id: 6, parent_id: 1, name: 'SandpourLite', catch_text: 'ギフトで、砂が降りつもる' },
];

interface Template {
  id: number;
  category: number;
  name: string;
  description: string;
  created_at?: string;
  /** Only for those who run the site, until it is published. */
  preview?: true;
  /** It has a Minecraft world, which comes like this. */
  world?: 'quick' | 'slow' | 'broken';
  plugin?: string;
  rules: [gift: string, name: string, ...commands: string[]][];
  /** Rules that do more than run commands. */
  more?: SiteRow[];
}

export const TEMPLATES: Template[] = [
  {
    id: 1,
    category: 2,
    name: 'サバイバル耐久',
    description: '村を守りきるまで終われない。世界とプラグイン付き。',
    created_at: daysAgo(14, '12:00:00'),
    world: 'quick',
    plugin: 'VillageGuard',
    rules: [
      ['Rose', 'パンの差し入れ', 'give {player} bread 3'],
      ['Doughnut', '夜が来る', 'time set night', 'summon zombie ~3 ~ ~'],
      ['Galaxy', '略奪隊', 'summon pillager ~8 ~ ~', 'summon ravager ~10 ~ ~'],
    ],
  },
  {
    id: 2,
    category: 4,
    name: 'はじめての企画',
    description: 'ギフトで数字が動くだけ。まずはこれから。',
    rules: [['Rose', 'ありがとう', 'say {viewer} さん、ありがとう！']],
  },
  {
    id: 3,
    category: 3,
    name: '天空アスレ',
    description: '大きな世界なので、届くまで少しかかります。',
    created_at: daysAgo(62, '09:30:00'),
    world: 'slow',
    rules: [
      ['Rose', '跳躍力', 'effect give {player} jump_boost 10 2'],
      ['Perfume', 'つるつる', 'effect give {player} speed 10 9'],
    ],
    more: [
      {
        name: '大地が怒る',
        description: '揺れたあと、運が試されます',
        triggerType: 'follow',
        triggerData: { count: 5 },
        device: 'mix',
        commands: [],
        imageRef: 'Quakefold-1',
        steps: [
          // Nobody else's business: where it is sent.
          { type: 'game', game: 'quakefold', pick: 'tremor', amount: 2, url: 'http://localhost:1/', body: {} },
          { type: 'roulette', tagIndex: 0, seconds: 20 },
        ],
      },
    ],
  },
  {
    id: 4,
    category: 3,
    name: '崩れた遺跡',
    description: '世界のデータが途中で切れます。',
    created_at: daysAgo(85, '18:00:00'),
    world: 'broken',
    rules: [['Rose', '足場が崩れる', 'fill ~-1 ~-1 ~-1 ~1 ~-1 ~1 air']],
  },
  {
    id: 5,
    category: 5,
    name: '準備中の企画',
    description: 'まだ公開していません。',
    created_at: daysAgo(1, '10:00:00'),
    preview: true,
    rules: [['Rose', 'テスト', 'say テスト']],
  },
  {
    id: 6,
    category: 6,
    name: '砂に埋もれるな',
    description: '砂が積もる前に、上へ上へ。',
    created_at: daysAgo(44, '12:00:00'),
    rules: [['Rose', '砂をひとすくい', 'fill ~-1 ~4 ~-1 ~1 ~4 ~1 sand']],
  },
];

/** Ready-made sets, with the worlds and plugins of their games. */
export function mountTemplates(app: Express): void {
  const categories = CATEGORIES.map((one) => ({
    ...one,
    icon_url: `/api/web/categories/${one.id}/icon`,
    poster_url: `/api/web/categories/${one.id}/poster`,
  }));
  app.get(['/api/categories', '/api/web/categories'], (_request, response) => {
    response.json(categories);
  });
  app.get(['/api/templates', '/api/web/templates'], (_request, response) => {
    response.json(
      TEMPLATES.filter(({ preview }) => !(preview && isForGuest())).map(
        ({ world, plugin, rules, more, ...template }) => ({
          ...template,
          category: categories.find(({ id }) => id === template.category),
          thumbnail_url: `/api/web/templates/${template.id}/thumbnail`,
          poster_url: null,
          youtube_url: template.id === 1 ? 'https://practice.example/video' : '',
          has_world: Boolean(world),
          has_plugins: Boolean(plugin),
        }),
      ),
    );
  });
  for (const [picture, width, height] of [
    ['icon', 200, 200],
    ['poster', 480, 240],
    ['thumbnail', 480, 240],
  ] as const) {
    const places = ['categories', 'templates'].flatMap((kind) => [
      `/api/${kind}/:id/${picture}`,
      `/api/web/${kind}/:id/${picture}`,
    ]);
    app.get(places, ({ path, params: { id } }, response) => {
      sendCover(response, `${path.includes('templates') ? 'template ' : ''}${id}`, width, height);
    });
  }

  const ofTemplate = (place: string, answer: (template: Template, response: Response) => unknown) =>
    app.get([`/api/templates/:id/${place}`, `/api/web/templates/:id/${place}`], ({ params: { id } }, response) => {
      const template = TEMPLATES.find((one) => String(one.id) === id);
      return template ? answer(template, response) : notFound(response);
    });
  ofTemplate('share-code', (template, response) => response.json({ share_code: codeOf(template) }));
  ofTemplate('preview', ({ id, rules }, response) => {
    const items = rules.map(([giftName, name]) => ({
      type: 'gift',
      giftName,
      name,
      fx: `/api/web/templates/${id}/thumbnail`,
    }));
    response.json({ items, count: items.length });
  });
  ofTemplate('world', ({ id, world }, response) => {
    return world ? sendArchive(response, worldOf(id), world) : notFound(response);
  });
  ofTemplate('plugins', ({ plugin }, response) => {
    if (!plugin) return notFound(response);
    const files = { [`${plugin}-1.0.jar`]: makePluginJar(plugin, '1.0'), [`${plugin}/config.yml`]: 'hard: true\n' };
    return sendArchive(response, makeZip(files), 'quick');
  });
}

function codeOf({ id, category, name, world, rules, more = [] }: Template): string {
  const { parent_id, name: categoryName } = CATEGORIES.find((one) => one.id === category) ?? { parent_id: null };
  return packDocument({
    v: 2,
    set: {
      name,
      categoryRef: null,
      categoryName: CATEGORIES.find((one) => one.id === parent_id)?.name ?? categoryName,
      templateName: name,
      categoryIconUrl: `/api/categories/${category}/icon`,
      ...(world && { serverSpec: { mc_version: '26.1.2', difficulty: 'hard' } }),
      pluginRef: { templateId: id },
    },
    actions: [
      ...rules.map(([giftName, rule, ...commands]) => ({
        name: rule,
        triggerType: 'gift',
        triggerData: sentGift(giftName),
        device: 'minecraft',
        commands,
        // The site writes numbers as its page has them.
        steps: commands.flatMap((command): SiteRow[] => [
          { type: 'command', command },
          { type: 'wait', sec: '0.5' },
        ]),
      })),
      ...more,
    ],
  });
}

/** Each template always has the same world. */
export function worldOf(template: number): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'practice-world-'));
  try {
    makeWorld(folder, { id: `template-${template}`, seed: 'practice' });
    const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((path) =>
      statSync(join(folder, path)).isFile(),
    );
    return makeZip(
      Object.fromEntries(paths.map((path) => [path.replaceAll('\\', '/'), readFileSync(join(folder, path))])),
    );
  } finally {
    rmSync(folder, { recursive: true });
  }
}

const PIECES = 20;

async function sendArchive(response: Response, archive: Buffer, how: NonNullable<Template['world']>) {
  response.type('application/zip').set('content-length', String(archive.length));
  if (how === 'quick') return response.end(archive);
  const size = Math.ceil(archive.length / PIECES);
  for (let piece = 0; piece < PIECES && !response.destroyed; piece++) {
    response.write(archive.subarray(piece * size, (piece + 1) * size));
    await sleep(how === 'slow' ? 200 : 20);
    if (how === 'broken' && piece > PIECES / 2) return response.destroy();
  }
  response.end();
}
