/** A set, viewers and roulettes to look at overlays with: ordinary ones, and those that break a careless page. */

import { rouletteItemKey } from '../../src/rules/matching/trigger-match.ts';
import type { OverlayAction, RankingViewer, RouletteBoard } from '../../src/rules/overlay/overlay-payload.ts';

/**
 * The last column of `GIFTS` is a position in this array, counted from 0, and not a `flagId`: 1
 * picks the entry whose `flagId` is 2. Reordering the entries would give the gifts other flags.
 * `flagSort` is independent of the position: the second entry has the lowest one.
 */
const FLAGS = [
  { flagId: 1, flagName: '応援', flagColor: '#2fb36d', flagSort: 2 },
  { flagId: 2, flagName: '妨害', flagColor: '#e5484d', flagSort: 1 },
  { flagId: 3, flagName: 'アイテム', flagColor: '#ffd83d', flagSort: 3 },
  { flagId: 4, flagName: '大技', flagColor: '#8b5cf6', flagSort: 4 },
];
/**
 * Fills in where `FLAGS` has nothing at an index, so that the four flag fields are present and
 * null rather than missing.
 */
const NO_FLAG = { flagId: null, flagName: null, flagColor: null, flagSort: null };

/** Gift, its picture, its price; what it does, the picture of that, and the flag's place in the list. */
const GIFTS: [gift: string, picture: string, coins: number, rule: string, rulePicture: string, flag: number][] = [
  ['バラ', '🌹', 1, 'ゾンビ +1', '🧟', 1],
  ['ハート', '💗', 5, '回復', '🧪', 0],
  ['アイス', '🍦', 1, 'ジャンプ', '🐇', 0],
  ['コーヒー', '☕', 1, 'スピードアップ', '⚡', 0],
  ['ドーナツ', '🍩', 30, 'TNT ×5', '🧨', 1],
  ['風船', '🎈', 10, '空中浮遊', '🪽', 1],
  ['帽子', '🎩', 99, 'ダイヤ装備', '💎', 2],
  ['花束', '💐', 100, 'エンチャント剣', '⚔️', 2],
  ['香水', '🧴', 20, '暗闇', '🌑', 1],
  ['クマ', '🧸', 100, 'クマの群れ', '🐻', 1],
  ['紙吹雪', '🎉', 100, '花火', '🎆', 0],
  ['王冠', '👑', 199, '無敵 10秒', '🛡️', 0],
  ['サングラス', '🕶️', 199, '透明化', '👻', 2],
  ['ケーキ', '🎂', 299, '全回復', '💖', 0],
  ['カメ', '🐢', 25, '移動速度ダウン', '🐌', 1],
  ['魚', '🐟', 10, '水没', '🌊', 1],
  ['ロケット', '🚀', 999, '上空へ打ち上げ', '🌌', 3],
  ['ドラゴン', '🐉', 1999, 'エンダードラゴン召喚', '🐲', 3],
  ['ライオン', '🦁', 2999, 'ウィザー ×3', '💀', 3],
  ['銀河', '🌠', 1000, '全ロスト', '🕳️', 3],
  ['リンゴ', '🍎', 5, '金のリンゴ', '🍏', 2],
  ['鍵', '🔑', 50, '宝箱', '🧰', 2],
  ['雷', '🌩️', 49, '落雷', '⛈️', 1],
  ['桜', '🌸', 15, '花吹雪', '🌷', 0],
];

/**
 * Each rule spreads this first, so whatever follows the spread wins. A rule that names no
 * `triggerType` is a gift rule. The spread is shallow: rules without their own `triggerData` share
 * this one object, and a change to it through one would show in the others.
 */
const BLANK: OverlayAction = {
  name: '',
  triggerType: 'gift',
  giftName: null,
  giftImg: null,
  coins: null,
  actionImage: null,
  ...NO_FLAG,
  mode: null,
  count: null,
  keyword: null,
  triggerData: {},
};

/**
 * A flag has to be spread after `BLANK`, whose nulls would otherwise cover it.
 */
const OTHERS: OverlayAction[] = [
  { ...BLANK, name: 'みんなで牛', triggerType: 'like', mode: 'total', count: 100, actionImage: art('🐄') },
  { ...BLANK, name: 'ニワトリ', triggerType: 'like', mode: 'per_user', count: 50, actionImage: art('🐔') },
  { ...BLANK, name: 'ようこそ花火', triggerType: 'follow', actionImage: art('🎇'), ...FLAGS[0] },
  { ...BLANK, name: 'サブスク特典', triggerType: 'subscribe' },
  { ...BLANK, name: 'ジャンプ', triggerType: 'chat', keyword: 'ジャンプ' },
  { ...BLANK, name: 'あいさつ', triggerType: 'chat', keyword: 'こんにちは配信者さん' },
  { ...BLANK, name: 'Bits でクリーパー', triggerData: { giftMode: 'coin', coinSource: 'bits', min: 100, max: 999 } },
  { ...BLANK, name: 'スパチャで嵐', triggerData: { giftMode: 'coin', coinSource: 'superchat', min: 1000 } },
  { ...BLANK, name: '1コイン', triggerData: { giftMode: 'coin', coinMode: 'unit_range', min: 1, max: 1 } },
  { ...BLANK, name: '手動', triggerType: 'custom' },
  // The last two: no picture at all, and what must stay text.
  { ...BLANK, name: 'とても長い名前のアクションは途中で切れるか小さくなる', giftName: '絵のないギフト' },
  { ...BLANK, name: '<b>"太字"</b> & $&', giftName: "<i>'$1'</i>", giftImg: '/missing.png', ...FLAGS[1] },
];

/** As many rules as asked for, the usual gifts first. */
export function sampleActions(count: number): OverlayAction[] {
  // `giftId` is the position in `GIFTS` plus 1, so a row inserted in the middle shifts the ids of
  // those after it.
  const gifts = GIFTS.map(
    ([giftName, picture, coins, name, rulePicture, flag], index): OverlayAction => ({
      ...BLANK,
      ...(FLAGS[flag] ?? NO_FLAG),
      name,
      giftName,
      giftImg: art(picture),
      coins,
      actionImage: art(rulePicture),
      triggerData: { giftName, giftId: index + 1 },
    }),
  );
  const all = [...gifts, ...OTHERS];
  // The 24 gifts and 12 others give 36 different rules. Index 36 starts round 1 with the first row
  // again, now named 'ゾンビ +1 2' with the gift 'バラ 2'; a null gift name stays null. A count of 0
  // gives an empty array.
  return Array.from({ length: count }, (_, index) => {
    const round = Math.floor(index / all.length);
    const row = all[index % all.length] ?? BLANK;
    return round === 0
      ? row
      : { ...row, name: `${row.name} ${round + 1}`, giftName: row.giftName && `${row.giftName} ${round + 1}` };
  });
}

export const SAMPLE_ROULETTE: RouletteBoard = {
  id: 12,
  name: '罰ゲーム',
  color: '#e5484d',
  display: 'spin',
  items: [
    { name: '腕立て 10回', image: art('💪') },
    { name: '変顔', image: art('🤪') },
    { name: '歌う', image: art('🎤') },
    { name: 'セーフ', image: null },
    { name: '激辛', image: art('🌶️') },
    { name: 'ものまね', image: art('🦜') },
  ],
};

/**
 * One key per item, in the order of the items and with the index counted from 0, so moving an item
 * changes its key.
 */
export const SAMPLE_ITEM_KEYS = SAMPLE_ROULETTE.items.map((_, index) => rouletteItemKey(SAMPLE_ROULETTE.id, index));

/**
 * The position is the rank: it decides a viewer's id, picture and totals. Index 3 has no picture
 * and index 6 the broken one.
 */
const NAMES = [
  'ゆうき',
  'みさき🌸',
  'たろう',
  'KAI_gaming',
  'さくらもち',
  'とても長い名前の視聴者さんです',
  'りん',
  'Moon🌙',
];
const MORE_NAMES = ['<b>$&</b>', 'はると', 'nana', 'ポテト', 'あおい', 'ken', 'しろくま', 'ゲスト'];

/** Highest first. Some have no picture, one has a broken one. */
export function sampleViewers(): RankingViewer[] {
  // All three totals fall with the index, which keeps the order right by whichever one is ranked.
  // The first viewer has 12400, 5200 and 64, the second 4699, 2600 and 59. From index 13 on the
  // comments would go below zero and are held at 0.
  return [...NAMES, ...MORE_NAMES].map((nickname, index) => ({
    viewerId: `viewer-${index + 1}`,
    nickname,
    avatarUrl: index === 3 ? null : index === 6 ? '/missing.png' : `/overlays/art/sample-${index + 1}.svg`,
    giftTotal: Math.round(12_400 / (index + 1) ** 1.4),
    likeTotal: Math.round(5200 / (index + 1)),
    commentTotal: Math.max(0, 64 - index * 5),
  }));
}

/**
 * Has to stay a function declaration: the constants above call it while the module loads, which
 * works only because declarations are hoisted. The encoding turns an emoji of several code points
 * into one path segment.
 */
function art(emoji: string): string {
  return `/art/${encodeURIComponent(emoji)}.svg`;
}
