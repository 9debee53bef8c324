import type { GameDeclaration, GameField, GameRule } from '../../../../src/rules/editor/browser-games.ts';

/** What the member site's browser games say about themselves. Between them they have every kind of setting. */

const ALL_TRIGGERS = ['gift', 'coin', 'like', 'follow'];
const drawn = (emoji: string) => ({ emoji, icon: `/api/images/file/${emoji}.svg` });

/** Several play it, in a room. */
export const MULTIPLAYER = 'talvessa';

const gift = (giftName: string, effect: string): GameRule => ({ trigger: { type: 'gift', giftName }, effect });
const firstRules = (...def: GameRule[]): GameField => ({ k: 'rules', type: 'rules', label: 'ギフトで起きること', def });

export const DECLARATIONS: Readonly<Record<string, GameDeclaration & { name: string }>> = {
  quillhop: {
    name: 'Quillhop',
    giftList: true,
    giftListDef: { glMode: 'grid', glWidth: 60 },
    triggers: ALL_TRIGGERS,
    preview: 'preview.png',
    groups: [
      { k: 'help', label: '味方', mark: '▲' },
      { k: 'hinder', label: 'じゃま', mark: '▼' },
    ],
    effects: [
      {
        k: 'chicken',
        label: 'ニワトリ',
        kind: 'hinder',
        emoji: '🐔',
        params: [
          { k: 'speed', label: '速さ', min: 1, max: 100, def: 20, unit: '%' },
          { k: 'gold', label: '金色にする', type: 'check', min: 0, max: 1 },
        ],
      },
      { k: 'storm', label: '嵐', kind: 'hinder', emoji: '🌪️' },
      { k: 'dash', label: 'ダッシュ', kind: 'help', emoji: '💨' },
      { k: 'shield', label: 'バリア', kind: 'help', emoji: '🛡️' },
      { k: 'confetti', label: '紙ふぶき', emoji: '🎉' },
    ],
    settings: [
      firstRules(gift('Rose', 'dash'), gift('Doughnut', 'shield'), gift('Galaxy', 'storm')),
      { k: 'names', type: 'toggle', label: '送った人の名前を出す', def: true, note: 'ゲームの中に2秒出ます' },
      { k: 'speed', type: 'range', label: '走る速さ', min: 10, max: 200, def: 100, unit: '%' },
      { k: 'fallback', type: 'effect', label: '当たらなかったギフト', def: 'confetti', group: 'そのほかのギフト' },
    ],
  },
  corvimesh: {
    name: 'Corvimesh',
    giftList: true,
    screen: { w: 720, h: 1280 },
    triggers: ALL_TRIGGERS,
    preview: 'preview.png',
    effects: [
      { k: 'shovel', label: '大きなシャベル', kind: 'assist', ...drawn('⛏️'), tier: 1 },
      { k: 'magnet', label: 'お宝レーダー', kind: 'assist', ...drawn('🧲'), tier: 2 },
      { k: 'shake', label: '山をかき混ぜる', kind: 'sabotage', ...drawn('🌀'), tier: 1 },
    ],
    settings: [
      firstRules(gift('Rose', 'shovel'), gift('Finger Heart', 'shake')),
      {
        k: 'treasure',
        type: 'select',
        label: 'お宝',
        def: 'crown',
        options: [
          { v: 'crown', label: '王冠' },
          { v: 'gem', label: '宝石' },
        ],
      },
      { k: 'depth', type: 'number', label: '山の深さ', min: 1, max: 10, def: 3 },
      { k: 'map', type: 'map', label: '宝の地図' },
    ],
  },
  zibblet: {
    name: 'Zibblet',
    effects: [
      { k: 'apple', label: 'りんご', kind: 'assist', emoji: '🍎' },
      { k: 'wall', label: '壁', kind: 'sabotage', emoji: '🧱' },
      { k: 'poison', label: '毒', kind: 'sabotage', emoji: '☠️' },
    ],
    settings: [
      firstRules(gift('Rose', 'apple'), gift('Doughnut', 'wall')),
      { k: 'title', type: 'text', label: '画面の題名', max: 12, def: 'ヘビと遊ぼう' },
      { k: 'colour', type: 'color', label: 'ヘビの色', def: '#64dd9b' },
    ],
  },
  [MULTIPLAYER]: {
    name: 'Talvessa',
    giftList: true,
    preview: 'preview.png',
    effects: [
      { k: 'cat', label: '猫の声', kind: 'sabotage', emoji: '🐱' },
      { k: 'robot', label: 'ロボットの声', kind: 'sabotage', emoji: '🤖' },
      { k: 'point', label: '1点もらう', kind: 'assist', emoji: '⭐' },
    ],
    settings: [
      firstRules(gift('Rose', 'cat'), gift('Finger Heart', 'point')),
      { k: 'rounds', type: 'number', label: '何回で終わるか', min: 1, max: 9, def: 3 },
    ],
  },
  counter: {
    name: 'Drummick',
    screen: { w: 1920, h: 1080 },
    effects: [
      { k: 'plus', label: '数字を増やす', kind: 'sabotage', emoji: '➕' },
      { k: 'minus', label: '数字を減らす', kind: 'assist', emoji: '➖' },
    ],
    settings: [
      firstRules(gift('Rose', 'plus'), gift('Finger Heart', 'minus')),
      { k: 'start', type: 'number', label: 'はじめの数字', min: 1, max: 999_999, def: 1000 },
      { k: 'size', type: 'number', label: 'ギフト1個で動く数', min: 1, max: 1000, def: 10 },
      {
        k: 'keys',
        type: 'keys',
        label: '減らすボタン',
        note: 'パソコンで遊ぶときに使います',
        max: 4,
        def: ['Space', 'MouseLeft'],
        toggles: [
          { k: 'Space', label: 'スペースキー' },
          { k: 'MouseLeft', label: 'クリック' },
        ],
      },
      { k: 'colour', type: 'color', label: '数字の色', def: '#ffffff', group: '見た目' },
    ],
  },
};
