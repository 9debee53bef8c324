import { join } from 'node:path';
import type { Router } from 'express';
import express from 'express';
import { drawEmoji, sentGift } from '../../gifts.ts';
import { playMelody } from './sounds.ts';

const PICTURES: Readonly<Record<string, string>> = { heart: '💗', crown: '👑', thanks: '🙏' };
const SOUNDS = { fanfare: 'ファンファーレ', gong: 'ゴング' };

const fire = {
  url: '/fx-lib/battle/fire.webm',
  introUrl: '/fx-lib/battle/fire-start.webm',
  outroUrl: '/fx-lib/battle/fire-end.webm',
};
const rose = { type: 'gift', data: sentGift('Rose') };

/** What the site has ready for screen effects: media, and whole effects. */
const LIBRARY = {
  items: [
    { kind: 'video', url: '/fx-lib/confetti.webm', name: '紙ふぶき', bg: 'alpha' },
    { kind: 'video', url: '/fx-lib/fireworks.webm', name: '花火', bg: 'alpha', volume: 80 },
    { kind: 'video', url: '/fx-lib/robot-green.webm', name: 'おどるロボット', bg: 'green' },
    { kind: 'video', name: '炎', bg: 'alpha', ...fire },
    { kind: 'image', url: '/fx-lib/heart.svg', name: 'ハート' },
    { kind: 'image', url: '/fx-lib/crown.svg', name: '王冠' },
    ...Object.entries(SOUNDS).map(([file, name]) => ({ kind: 'sound', url: `/fx-lib/${file}.wav`, name })),
  ],
  sets: [
    {
      name: '🎊 紙ふぶきでお礼',
      desc: 'Rose が届くと、紙ふぶきとファンファーレ',
      trigger: rose,
      items: [
        {
          kind: 'video',
          urls: ['/fx-lib/confetti.webm'],
          names: ['紙ふぶき'],
          bg: 'alpha',
          caption: '{name} さん、ありがとう！',
        },
        { kind: 'sound', url: '/fx-lib/fanfare.wav', name: 'ファンファーレ' },
      ],
    },
    {
      name: '🤖 ロボット登場（仮）',
      desc: 'ゴングのあとにロボットが踊る',
      items: [
        { kind: 'sound', url: '/fx-lib/gong.wav', name: 'ゴング', volume: 60 },
        { kind: 'wait', seconds: 1 },
        {
          kind: 'video',
          urls: ['/fx-lib/robot-green.webm'],
          names: ['おどるロボット'],
          bg: 'green',
          rect: { x: 25, y: 40, w: 50, h: 28 },
        },
      ],
    },
  ],
};

/** Everybody may load them. */
export function mountReadyMedia(open: Router): void {
  open.get('/fx-lib/manifest.json', (_request, response) => {
    response.json(LIBRARY);
  });
  open.get('/fx-lib/:file.svg', ({ params: { file } }, response) => {
    response.type('svg').send(drawEmoji(PICTURES[file] ?? ''));
  });
  open.get('/fx-lib/:file.wav', ({ params: { file } }, response) => {
    response.type('wav').send(playMelody(file));
  });
  open.use('/fx-lib', express.static(join(import.meta.dirname, 'ready-media')));
}
