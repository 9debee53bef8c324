import { createHash } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import express, { type Express, type Request, type Router } from 'express';
import { replaceFile } from '../../../src/common/write-file.ts';
import { drawEmoji } from '../../gifts.ts';
import { notFound } from '../answers.ts';
import { DECLARATIONS } from '../games/browser-games/declarations.ts';

/** Published for everybody's rules: what they show, by the game that they are for. */
const PUBLISHED: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  サバイバル: { ゾンビ: '🧟', ニワトリ: '🐔', TNT: '🧨', お肉: '🍖', ダイヤ: '💎', ドラゴン: '🐉', 稲妻: '⚡' },
  Quakefold: { 地震: '🌋', 修理: '🔧' },
  common: { 花火: '🎆', 拍手: '👏', ハート: '💗', サングラス: '😎', トロフィー: '🏆', おばけ: '👻' },
};
const PICTURES = [
  ...Object.entries(PUBLISHED).flatMap(([group, pictures]) =>
    Object.entries(pictures).map(([label, emoji], place) => {
      return { key: `${group === 'common' ? 'c' : group}-${place + 1}`, group, label, file: `${emoji}.svg` };
    }),
  ),
  // Those that browser games have for their effects.
  ...Object.entries(DECLARATIONS).flatMap(([game, { name, effects = [] }]) =>
    effects
      .filter(({ icon }) => icon)
      .map(({ k, label, emoji }) => ({ key: `wg:${game}:${k}`, group: name, label, file: `${emoji}.svg` })),
  ),
];

const ENDINGS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/svg+xml': 'svg',
  'audio/mpeg': 'mp3',
  'audio/mp3': 'mp3',
};

/** Pictures for rules: published ones, and those that the streamer brings along. */
export function mountPictures(app: Express, folder: string): void {
  app.get('/api/images/manifest', (_request, response) => {
    response.json({ images: PICTURES });
  });
  app.get('/api/web/images/manifest', (_request, response) => {
    response.json({ images: PICTURES.map((one) => ({ ...one, url: `/api/images/file/${one.file}` })) });
  });
  app.post('/api/web/ingest-image', ({ body: { key } }, response) => {
    const picture = PICTURES.find((one) => one.key === key);
    if (!picture) return notFound(response);
    response.json({ url: `/oi/${keepFile(folder, Buffer.from(drawEmoji(picture.file)), 'svg')}` });
  });

  app.post('/api/web/overlay-image', readForm, async (request, response) => {
    const file = await fileIn(request, 'image');
    if (file) response.json({ url: `/oi/${keepFile(folder, ...file)}` });
    else response.status(400).json({ error: 'no file' });
  });
}

/** A browser asks for these without the token. */
export function mountPictureFiles(open: Router, folder: string): void {
  open.use('/oi', express.static(folder));
  open.get('/api/images/file/:file', ({ params: { file } }, response) => {
    response.type('svg').send(drawEmoji(file));
  });
}

export const readForm = express.raw({ type: 'multipart/form-data', limit: '20mb' });

/** A file that was sent in a form, and the ending that its name gets. */
export async function fileIn(request: Request, field: string): Promise<[bytes: Uint8Array, ending: string] | null> {
  const headers = { 'content-type': request.get('content-type') ?? '' };
  const file = (await new Response(request.body, { headers }).formData()).get(field);
  if (!(file instanceof File)) return null;
  return [new Uint8Array(await file.arrayBuffer()), ENDINGS[file.type] ?? file.type.replace(/.*\//, '')];
}

/** Gives its name. The same file is kept once. */
export function keepFile(folder: string, bytes: Uint8Array, ending: string): string {
  const name = `${createHash('sha256').update(bytes).digest('hex')}.${ending}`;
  mkdirSync(folder, { recursive: true });
  replaceFile(join(folder, name), bytes);
  return name;
}
