import { deviceOfSteps } from '../../src/rules/steps.ts';
import { sentGift } from '../gifts.ts';
import { command, saveSlots, wait } from '../site/data/first-evening.ts';
import type { SiteRow, StreamerData } from '../site/data/streamer-data.ts';
import { type PracticeTiktok, viewerPicture } from '../tiktok.ts';
import { follow, give, like, type PracticeViewer, say } from '../tiktok-messages.ts';

const [HELP, PRANK, EVENT] = [1, 2, 3];
const FLAGS: [id: number, name: string, color: string][] = [
  [HELP, 'Help', '#22c55e'],
  [PRANK, 'Pranks', '#ef4444'],
  [EVENT, 'Big moments', '#a855f7'],
];

interface Rule {
  /** A gift's name, or what else sets it off. */
  trigger: string | SiteRow;
  name: string;
  picture: string;
  flag: number;
  steps: SiteRow[];
  sound?: string;
  repeat?: number;
}

const RULES: Rule[] = [
  {
    trigger: 'Rose',
    name: 'A chicken drops in',
    picture: '🐔',
    flag: PRANK,
    steps: [command('summon chicken ~ ~4 ~ {CustomName:"{viewer}"}')],
    sound: 'Cluck',
  },
  {
    trigger: 'Finger Heart',
    name: 'Heal me',
    picture: '💗',
    flag: HELP,
    steps: [command('effect give {player} instant_health 1 1')],
    sound: 'Sparkle',
  },
  {
    trigger: 'Doughnut',
    name: 'Three zombies behind me',
    picture: '🧟',
    flag: PRANK,
    steps: [command('summon zombie ^ ^ ^-3 {CustomName:"{viewer}"}')],
    repeat: 3,
    sound: 'Groan',
  },
  {
    trigger: 'Hand Hearts',
    name: 'Full diamond armour',
    picture: '💎',
    flag: HELP,
    steps: [command('give {player} diamond_chestplate 1')],
    sound: 'Fanfare',
  },
  {
    trigger: 'Confetti',
    name: 'TNT at my feet',
    picture: '🧨',
    flag: PRANK,
    steps: [command('summon tnt ~ ~ ~'), wait(2)],
    sound: 'Fuse',
  },
  {
    trigger: { type: 'like', data: { mode: 'total', count: 1000 } },
    name: 'Fireworks',
    picture: '🎆',
    flag: HELP,
    steps: [command('summon firework_rocket ~ ~1 ~'), { type: 'win', delta: 1 }],
  },
  {
    trigger: { type: 'follow', data: { count: 1 } },
    name: 'A sheep with your name',
    picture: '🐑',
    flag: HELP,
    steps: [command('summon sheep ~2 ~ ~ {CustomName:"{viewer}"}')],
    sound: 'Baa',
  },
  {
    trigger: 'Galaxy',
    name: 'Off to space',
    picture: '🚀',
    flag: EVENT,
    steps: [wait(3), command('effect give {player} levitation 6 12')],
    sound: 'Countdown',
  },
  {
    trigger: 'Lion',
    name: 'The dragon wakes up',
    picture: '🐉',
    flag: EVENT,
    steps: [command('summon ender_dragon ~ ~20 ~')],
    sound: 'Roar',
  },
];

/** One set of a streamer who speaks English, and what their viewers see. It takes the place of all that was there. */
export function englishEvening(data: StreamerData): void {
  for (const table of ['sets', 'actions', 'roulettes', 'overlay_settings', 'my_screen'] as const) {
    for (const row of data.rows(table)) data.remove(table, row);
  }
  data.effects.length = 0;
  for (const [id, name, color] of FLAGS) data.save('flags', { id, name, color, sort_order: id });

  const set = data.newId('sets');
  data.save('sets', {
    id: set,
    name: 'Beat the dragon, if they let me',
    mode: 'game',
    game_name: 'Minecraft',
    category_name: 'Survival',
    active_overlay_slot: 0,
    updated_at: '2026-01-02 20:00:00',
  });
  const looks = {
    winGoal: 5,
    smartbarItems: ['win', 'coins', 'likes', 'follows'],
    itemsPerRow: 5,
    rowsPerPage: 2,
    flagFrameColor: true,
    giftFeedEnabled: true,
  };
  saveSlots(data, set, looks, ['On stream']);
  for (const [index, { trigger, name, picture, flag, steps, sound, repeat = 1 }] of RULES.entries()) {
    data.save('actions', {
      id: set * 100 + index,
      set_id: set,
      name,
      platform: 'tiktok',
      trigger_json: typeof trigger === 'string' ? { type: 'gift', data: sentGift(trigger) } : trigger,
      device: deviceOfSteps(steps),
      params_json: {
        steps,
        flagId: flag,
        image: `/api/images/file/${encodeURIComponent(picture)}.svg`,
        ...(sound && { sound: { url: '/fx-lib/fanfare.wav', name: sound, volume: 80 } }),
      },
      repeat_count: repeat,
      sort_order: index,
      enabled: 1,
    });
  }

  data.save('my_screen', {
    slot: 0,
    aspect: '16:9',
    items: [
      { kind: 'smartbar', x: 10, y: 0, w: 80, h: 12, z: 1 },
      { kind: 'goal-gift', x: 2, y: 14, w: 26, h: 16, z: 2 },
      { kind: 'rankGift', x: 2, y: 32, w: 20, h: 34, z: 3 },
      { kind: 'jar', x: 76, y: 16, w: 22, h: 50, z: 4 },
      { kind: 'gift', x: 15, y: 69, w: 70, h: 30, z: 5 },
    ],
  });
  data.saveAccount('my_screen_active', { active_slot: 0 });
  data.saveAccount('overlay_cards', {
    'goal-gift': { title: 'Dragon fight at 12,000', goal: 12_000 },
    jar: { full: 20_000, size: 1.6 },
  });
  data.saveAccount('account_ranking', { gift: { rankTitle: "Tonight's heroes", rankCount: 4 } });
  data.saveAccount('profile', { tiktokId: 'practice', minecraftUsername: 'Practice' });
}

const VIEWERS = ['🦊Maya', '🐸Leo', '🐼Nora', '🌙Sam', '🍓Ivy', '🐧Theo'];

/** Some minutes of gifts, comments and likes at once. The gifts that the picture is to show come last. */
export function viewersPlay(tiktok: PracticeTiktok): void {
  const viewers = VIEWERS.map((viewer, index): PracticeViewer => {
    const [emoji = ''] = viewer;
    return {
      id: String(index + 71),
      handle: `viewer${index + 1}`,
      nickname: viewer.slice(emoji.length),
      picture: viewerPicture(emoji, tiktok),
    };
  });
  const gifts = ['Galaxy', 'Doughnut', 'Perfume', 'Hand Hearts', 'Swan', 'Rose', 'Confetti', 'Finger Heart'];
  for (let turn = 0; turn < 40; turn++) {
    const from = viewers[turn % viewers.length] as PracticeViewer;
    const gift = tiktok.gifts.find(({ name }) => name === gifts[turn % gifts.length]);
    if (gift) tiktok.send(give({ from, gift, streak: String(turn) }));
    tiktok.send(like(from, 15 + turn));
    if (turn < viewers.length) tiktok.send(follow(from), say(from, 'Good evening!'));
  }
}
