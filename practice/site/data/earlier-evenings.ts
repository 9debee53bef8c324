import { sentGift } from '../../gifts.ts';
import { toGame } from '../games/send-games.ts';
import { daysAgo } from './days.ts';
import { command, rulesOf, saveSlots } from './first-evening.ts';
import type { SiteRow, StreamerData } from './streamer-data.ts';

interface Evening {
  name: string;
  updated: string;
  game?: string;
  template?: string;
  isFavourite?: true;
  /** What sets the rules off: a gift, or "like", "follow" or "chat". */
  triggers: string[];
  step: SiteRow;
}

const TRIGGERS: Record<string, SiteRow> = {
  like: { type: 'like', data: { mode: 'total', count: 100 } },
  follow: { type: 'follow', data: { count: 1 } },
  chat: { type: 'chat', data: { mode: 'any' } },
};

const EVENINGS: Evening[] = [
  {
    name: '雑談のときの荒ぶるニワトリ',
    updated: daysAgo(3, '18:22:00'),
    game: 'Quillhop',
    isFavourite: true,
    triggers: ['Rose', 'Doughnut', 'Finger Heart', 'like', 'chat'],
    step: { type: 'webgame', target: 'webgame', game: 'quillhop', pick: 'chicken', amount: 1 },
  },
  {
    name: '耐久！ドラゴンを倒すまで終われない',
    updated: daysAgo(4, '23:05:00'),
    game: 'Minecraft',
    template: 'サバイバル耐久',
    triggers: ['Rose', 'Finger Heart', 'Perfume', 'Lion', 'like', 'follow'],
    step: command('effect give {player} absorption 30 1'),
  },
  {
    name: '初見さん歓迎セット',
    updated: daysAgo(6, '20:41:00'),
    game: 'Minecraft',
    template: 'はじめての企画',
    triggers: ['Rose', 'follow', 'like', 'Doughnut'],
    step: command('say {viewer} さん、ようこそ！'),
  },
  {
    name: '地震と噴火でぐちゃぐちゃ',
    updated: daysAgo(13, '21:10:00'),
    game: 'Quakefold',
    triggers: ['Finger Heart', 'Galaxy', 'Lion'],
    step: toGame('quakefold', 'tremor'),
  },
  {
    name: 'いいねで数字が増えるやつ',
    updated: daysAgo(20, '19:33:00'),
    triggers: ['like', 'follow', 'Rose'],
    step: { type: 'win', delta: 1 },
  },
  { name: '年越しカウントダウン', updated: daysAgo(25, '09:07:00'), triggers: [], step: {} },
  {
    name: '深夜の作業配信',
    updated: daysAgo(34, '01:15:00'),
    triggers: ['Rose', 'chat'],
    step: { type: 'goal', delta: 1 },
  },
];

/** A streamer who has been at it for a while has more sets than the list shows at once. */
export function earlierEvenings(data: StreamerData): void {
  for (const { name, updated, game, template, isFavourite, triggers, step } of EVENINGS) {
    const set = data.newId('sets');
    data.save('sets', {
      id: set,
      name,
      mode: 'game',
      is_favorite: isFavourite ? 1 : 0,
      active_overlay_slot: 0,
      updated_at: updated,
      used_at: updated,
      ...(game && { game_name: game, category_name: game, thumb_url: `/covers/${game}` }),
      ...(template && { template_name: template }),
    });
    saveSlots(data, set, {});
    const rules = rulesOf(data, set);
    for (const kind of triggers) {
      const trigger = TRIGGERS[kind] ?? { type: 'gift', data: sentGift(kind) };
      rules.add(`${kind}のおかえし`, 1, { trigger, steps: [step] });
    }
  }
}
