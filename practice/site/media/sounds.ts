import express, { type Express, type Router } from 'express';
import { createDice } from '../../dice.ts';
import { siteOf } from '../answers.ts';
import { fileIn, keepFile, readForm } from './pictures.ts';

const TRENDING = [
  'デデドン',
  'ファンファーレ',
  '正解！',
  '不正解…',
  'ドラムロール',
  'ゴング',
  'うめき声',
  'コケコッコー',
  'キラーン',
  '導火線',
  'ずっこけ',
  'レベルアップ',
];
const INSTRUMENTS = ['拍子木', '太鼓', '鈴', '木琴', 'ラッパ', 'ベル', '琴', '笛', 'オルガン', '鉄琴'];
/** More than a list shows at once. */
const LIBRARY = INSTRUMENTS.flatMap((name) => Array.from({ length: 25 }, (_, place) => `${name} ${place + 1}`));

/** Sounds for rules. Everybody may read the lists and hear what is on them. */
export function mountSoundLists(open: Router, folder: string): void {
  for (const [name, sounds] of Object.entries({ trending: TRENDING, library: LIBRARY })) {
    open.get(`/api/sounds/${name}`, (request, response) => {
      const items = sounds.map((sound) => ({
        name: sound,
        url: `${siteOf(request)}/sounds/${encodeURIComponent(sound)}.wav`,
      }));
      const attribution = '練習用の音です（このパソコンの中で作っています）';
      response.json({ source: 'practice', attribution, updatedAt: '2026-01-02T12:00:00Z', count: items.length, items });
    });
  }
  open.get('/sounds/:file', ({ params: { file } }, response) => {
    response.type('wav').send(playMelody(file));
  });
  open.use('/wa/1', express.static(folder));
}

/** What the streamer chooses is kept, so that it is there in every live. */
export function mountSounds(app: Express, folder: string): void {
  app.post('/api/web/overlay-audio', readForm, async (request, response) => {
    const file = await fileIn(request, 'audio');
    if (file) response.json({ sound: { url: `/wa/1/${keepFile(folder, ...file)}` } });
    else response.status(400).json({ error: 'no file' });
  });
  app.post('/api/web/ingest-sound', (request, response) => {
    const { url, name } = request.body;
    // Nothing leaves this computer, so sounds from elsewhere can't be had here.
    const { host, pathname } = new URL(url);
    if (host !== request.get('host') || !pathname.startsWith('/sounds/')) {
      response.status(422).json({ error: 'unreachable', message: 'この音源を取得できませんでした' });
      return;
    }
    const file = decodeURIComponent(pathname.slice('/sounds/'.length));
    response.json({ sound: { url: `/wa/1/${keepFile(folder, playMelody(file), 'wav')}`, name, volume: 100 } });
  });
}

const RATE = 8000;
const NOTE_S = 0.16;
const SCALE_HZ = [262, 294, 330, 392, 440, 523, 587, 659, 784, 880];

/** Each name has its own. */
export function playMelody(name: string): Buffer {
  const random = createDice(name);
  const notes = Array.from({ length: 4 + Math.floor(random() * 5) }, () => SCALE_HZ[Math.floor(random() * 10)] ?? 440);
  const perNote = RATE * NOTE_S;
  const waves = notes.flatMap((hertz) =>
    Array.from({ length: perNote }, (_, at) => {
      return 128 + 90 * Math.exp((-3 * at) / perNote) * Math.sin((2 * Math.PI * hertz * at) / RATE);
    }),
  );
  const head = Buffer.alloc(44);
  head.write('RIFF....WAVEfmt ');
  head.writeUInt32LE(36 + waves.length, 4);
  // One channel of plain numbers from 0 to 255.
  for (const [place, value] of [16, 0x0001_0001, RATE, RATE, 0x0008_0001].entries()) {
    head.writeUInt32LE(value, 16 + place * 4);
  }
  head.write('data', 36);
  head.writeUInt32LE(waves.length, 40);
  return Buffer.concat([head, Buffer.from(waves)]);
}
