/*
 * Fills the empty store of a new streamer with two sets, one for a game and one for talking, and
 * with what both share: flags, screens, rankings and effects. A set's row is saved first, then its
 * overlay slots and roulette, and last its rules, which name flags and roulette by id. rulesOf
 * turns a trigger and steps into a row of actions and numbers it. The evening in room-evening.ts
 * is built with the same helpers.
 */
import { deviceOfSteps } from '../../../src/rules/steps.ts';
import { sentGift } from '../../gifts.ts';
import { daysAgo } from './days.ts';
import type { SiteRow, StreamerData } from './streamer-data.ts';

/**
 * Ids of the three flags. A rule carries one as flagId, and the preview finds the flag by it.
 * room-evening.ts repeats these numbers, so both must change together.
 */
const [HELP, PRANK, EVENT] = [1, 2, 3];
const FIRST_SLOTS = ['枠1', '枠2', '枠3', '枠4', '枠5'];

/**
 * What a new streamer has ready for the first evening: survive in Minecraft until five wins are together, while the
 * viewers help and hinder. Commands run at the player, so "~ ~ ~" is where the streamer stands.
 */
export function firstEvening(data: StreamerData): void {
  data.save('flags', { id: HELP, name: 'お助け', color: '#22c55e', sort_order: 1 });
  data.save('flags', { id: PRANK, name: 'おじゃま', color: '#ef4444', sort_order: 2 });
  data.save('flags', { id: EVENT, name: '大事件', color: '#a855f7', sort_order: 3 });

  // Both sets and their roulettes have fixed ids, and save merges into a row with the same id. So
  // this needs a store with nothing in it, which is when createStreamerData calls it.
  survivalEvening(data);
  chattingEvening(data);

  data.save('my_screen', {
    slot: 0,
    aspect: '9:16',
    items: [
      { kind: 'smartbar', x: 0, y: 4, w: 100, h: 8, z: 2 },
      { kind: 'rankGift', x: 4, y: 14, w: 44, h: 22, z: 3 },
      { kind: 'gift', x: 0, y: 78, w: 100, h: 18, z: 1 },
    ],
  });
  data.save('my_screen', {
    slot: 1,
    aspect: '16:9',
    items: [
      { kind: 'gift', x: 10, y: 76, w: 80, h: 22, z: 0 },
      { kind: 'rankLike', x: 1, y: 12, w: 16, h: 32, z: 1 },
      { kind: 'pile', x: 72, y: 10, w: 27, h: 60, z: 2 },
    ],
  });
  data.saveAccount('my_screen_active', { active_slot: 0 });
  data.saveAccount('account_ranking', {
    gift: { rankTitle: '今夜のヒーロー', rankCount: 5, rankLayout: 'podium' },
    like: { rankTitle: 'いいね職人', rankCount: 3 },
    comment: { rankTitle: 'おしゃべり隊長', rankCount: 4, rankLayout: 'slim' },
  });
  const effect = { enabled: true, screen: 'my', options: { burst: 'once', busy: 'queue', cooldownSec: 30 } };
  const giftOf = (giftName: string) => ({ type: 'gift', data: sentGift(giftName) });
  // Effects have no revision of their own: the whole list goes out with each pull.
  data.effects.push(
    {
      ...effect,
      id: 1,
      name: 'ハートに紙ふぶき',
      sort: 1,
      trigger: giftOf('Hand Hearts'),
      items: [
        {
          kind: 'video',
          urls: ['/fx-lib/confetti.webm'],
          names: ['紙ふぶき'],
          bg: 'alpha',
          caption: '{name} さん、ありがとう！',
        },
        { kind: 'sound', url: '/fx-lib/fanfare.wav', name: 'ファンファーレ', volume: 60 },
      ],
    },
    { ...effect, id: 2, name: 'ロボット疑惑', sort: 2, trigger: giftOf('Galaxy'), items: [{ kind: 'captcha' }] },
  );
}

function survivalEvening(data: StreamerData) {
  const set = 1;
  const roulette = 1;
  data.save('sets', {
    id: set,
    name: 'はじめてのマイクラ耐久（5勝で終われる）',
    mode: 'game',
    is_favorite: 1,
    category_name: 'サバイバル',
    game_name: 'Minecraft',
    thumb_url: '/covers/survival',
    updated_at: daysAgo(1, '20:00:00'),
    active_overlay_slot: 0,
  });
  saveSlots(data, set, {
    winGoal: 5,
    smartbarItems: ['uptime', 'win', 'coins', 'likes', 'follows'],
    itemsPerRow: 5,
    layout: 'flag-rotation',
    flagFrameColor: true,
    giftFeedEnabled: true,
  });
  data.save('roulettes', {
    id: roulette,
    set_id: set,
    name: '運命のルーレット',
    color: '#f59e0b',
    sort_order: 1,
    gifts: ['Rose', 'Finger Heart', 'Perfume', 'Doughnut'],
  });

  // The order of these calls gives both id and place: Rose becomes 101, the last rule 114. A rule
  // put in between moves the ids of those after it.
  const rules = rulesOf(data, set);
  rules.gift('Rose', '焼き鳥の差し入れ', HELP, [
    command('give {player} cooked_chicken 1'),
    command('playsound entity.chicken.ambient master {player}'),
  ]);
  rules.gift('TikTok', 'ニワトリが降ってくる', PRANK, [
    command('summon chicken ~ ~4 ~ {CustomName:"{viewer}",CustomNameVisible:1b}', { repeat: 5, stepIntervalMs: 150 }),
  ]);
  // Minecraft counts effect levels from 0, so the last 1 means level II.
  rules.gift('Finger Heart', 'ハートを回復', HELP, [
    command('effect give {player} instant_health 1 1'),
    command('particle heart ~ ~2 ~ 0.6 0.4 0.6 0 20'),
  ]);
  rules.gift('Perfume', 'くさい！寄ってくるゾンビ', PRANK, [
    command('effect give {player} nausea 8 0'),
    command('summon zombie ~3 ~ ~ {CustomName:"{viewer}"}'),
    command('summon zombie ~-3 ~ ~'),
  ]);
  // The wait is as long as the slowness, so that speed begins when slowness ends.
  rules.gift('Doughnut', '食べすぎて動けない', PRANK, [
    command('give {player} cookie 16'),
    command('effect give {player} slowness 15 3'),
    wait(15),
    command('effect give {player} speed 15 2'),
  ]);
  // The hiss comes 1.5 seconds ahead of the creeper. With ^ the place follows the player's view,
  // so ^-4 is four blocks behind, while ~ follows the world's axes.
  rules.gift('Hand Hearts', 'うしろにクリーパー', PRANK, [
    command('playsound entity.creeper.primed master {player}'),
    wait(1.5),
    command('summon creeper ^ ^ ^-4'),
  ]);
  rules.gift('Money Gun', 'ダイヤの給料日', HELP, [command('give {player} diamond 3'), { type: 'goal', delta: 1 }]);
  // A last number of 12 is level XIII, and each level lifts by about 0.9 blocks a second: 6
  // seconds make some 70 blocks. The second wait lets that run out before slow falling softens the
  // way down.
  rules.gift('Galaxy', '宇宙旅行（片道）', EVENT, [
    command('title {player} title "発射まで 3"'),
    wait(3),
    command('effect give {player} levitation 6 12'),
    wait(6),
    command('effect give {player} slow_falling 20 0'),
  ]);
  // The totem comes before the wait, for it saves a player only while it is held, and the pause
  // leaves time to take it in hand.
  rules.gift('Lion', '百獣の王、ウィザーを連れてくる', EVENT, [
    command('weather thunder 60s'),
    command('give {player} totem_of_undying 1'),
    wait(3),
    command('summon wither ~ ~8 ~ {CustomName:"{viewer}"}'),
    { type: 'multiplier', factor: 2, seconds: 20, targets: { action: true, coin: false, ranking: false } },
  ]);
  // Triggers that name no single gift go through add. The step's rouletteTagId must be the id
  // under which the wheel was saved above.
  rules.add('コイン3万枚ごとに運命のルーレット', EVENT, {
    trigger: { type: 'gift', data: { giftMode: 'coin', coinMode: 'cumulative', threshold: 30_000, repeat: 'step' } },
    steps: [{ type: 'roulette', rouletteTagId: roulette, seconds: 8 }],
  });
  rules.add('いいね2500で1勝', HELP, {
    trigger: { type: 'like', data: { mode: 'total', count: 2500 } },
    steps: [{ type: 'win', delta: 1 }, command('summon firework_rocket ~ ~1 ~', { repeat: 3, stepIntervalMs: 400 })],
  });
  rules.add('フォローありがとうの花束', HELP, {
    trigger: { type: 'follow', data: { count: 1 } },
    steps: [command('give {player} sunflower 1'), command('say {viewer} さん、ようこそ！')],
  });
  // One second of levitation at level IX lifts by about 8 blocks.
  rules.add('「ジャンプ」で跳ねる', PRANK, {
    trigger: { type: 'chat', data: { mode: 'keyword', keyword: 'ジャンプ' } },
    steps: [command('effect give {player} levitation 1 8')],
    listHidden: true,
  });
  rules.add('倒れたので1敗', PRANK, {
    trigger: { type: 'custom', data: {} },
    steps: [{ type: 'win', delta: -1 }, command('say ドンマイ！')],
    listHidden: true,
  });
}

function chattingEvening(data: StreamerData) {
  const set = 2;
  data.save('sets', {
    id: set,
    name: '雑談と罰ゲーム',
    mode: 'real',
    updated_at: daysAgo(2, '20:00:00'),
    active_overlay_slot: 0,
  });
  const looks = {
    barTheme: 'neon',
    smartbarItems: ['uptime', 'win', 'likes', 'coins'],
    layout: 'split-lr',
    giftFeedEnabled: true,
  };
  saveSlots(data, set, looks, ['いつもの', '罰ゲーム中']);
  // The two given shares add up to 20; null leaves an item without a share of its own. The rule
  // for Galaxy below names this wheel by its id.
  data.save('roulettes', {
    id: 2,
    set_id: set,
    name: '罰ゲーム',
    color: '#ec4899',
    sort_order: 1,
    mode: 'items',
    display: 'always',
    items: [
      { name: '語尾に「ニャ」を3分', pct: null },
      { name: '早口言葉', pct: null },
      { name: '変顔スクショタイム', pct: 15 },
      { name: '何もなし！', pct: 5 },
    ],
    gifts: [],
  });
  const rules = rulesOf(data, set);
  rules.gift('Galaxy', '罰ゲームを回す', EVENT, [{ type: 'roulette', rouletteTagId: 2, seconds: 6 }]);
  rules.gift('Swan', 'お悩み相談を1つ', HELP, [{ type: 'goal', delta: 1 }]);
  rules.add('お悩みに答えた', HELP, {
    trigger: { type: 'custom', data: {} },
    steps: [{ type: 'win', delta: 1 }],
    listHidden: true,
  });
}

/** The looks that a set has ready. The first is on stream. */
export function saveSlots(data: StreamerData, set: number, settings: SiteRow, names = FIRST_SLOTS) {
  // The number of names decides the number of slots: the five default names make slots 0 to 4, two
  // names only 0 and 1. Slots after the first start with empty settings.
  for (const [slot, name] of names.entries()) {
    data.save('overlay_settings', { set_id: set, slot, name, settings: slot === 0 ? settings : {} });
  }
}

/** Adds rules to a set, in the order in which they come. */
export function rulesOf(data: StreamerData, set: number) {
  // The count lives in this closure. Take one rulesOf for a set, since a second would start at 1
  // again and save over the first rules.
  let count = 0;
  const add = (name: string, flag: number, rule: { trigger: SiteRow; steps: SiteRow[]; listHidden?: boolean }) => {
    const { trigger, steps, listHidden } = rule;
    count++;
    // Set 1 with count 3 gives id 103. The ids of neighbouring sets stay apart as long as none has
    // more than 100 rules.
    data.save('actions', {
      id: set * 100 + count,
      set_id: set,
      name,
      platform: 'tiktok',
      trigger_json: trigger,
      device: deviceOfSteps(steps),
      params_json: { steps, flagId: flag, listHidden },
      repeat_count: 1,
      sort_order: count,
      enabled: 1,
    });
  };
  return {
    add,
    gift: (giftName: string, name: string, flag: number, steps: SiteRow[]) =>
      add(name, flag, { trigger: { type: 'gift', data: sentGift(giftName) }, steps }),
  };
}

export function command(text: string, repeated: { repeat?: number; stepIntervalMs?: number } = {}): SiteRow {
  return { type: 'command', command: text, ...repeated };
}

export function wait(seconds: number): SiteRow {
  return { type: 'wait', sec: seconds };
}
