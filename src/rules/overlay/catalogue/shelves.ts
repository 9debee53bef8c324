import { NEW_OVERLAYS, type OverlayKind, type OverlayTrigger } from './kinds.ts';

/** Several kinds on one card, where one of them is chosen. Each keeps its own address and settings. */
export interface OverlayBundle {
  name: string;
  icon: string;
  desc: string;
  /** In the order in which they are offered. */
  kids: readonly string[];
}

// biome-ignore format: a line for each.
export const OV_BUNDLES: Readonly<Record<string, OverlayBundle>> = {
  'b-comment': { name: 'コメント演出', icon: '💬', desc: 'コメントをいろいろな形で見せます。URLは種類ごとに分かれていて、同時に出せます。', kids: ['kit-comment-card', 'kit-comment-balloon', 'kit-comment-fireworks', 'kit-comment-horror', 'kit-comment-matrix', 'kit-comment-rpg', 'kit-comment-adv', 'kit-comment-toybox', 'kit-comment-caterpillar', 'kit-comment-wafu', 'kit-comment-ticker', 'kit-flipboard', 'kit-comment-slime', 'kit-comment-monster', 'kit-comment-kusa'] },
  'b-vessel': { name: 'ためる器', icon: '🫙', desc: 'ギフトやいいねが器にたまり、いっぱいになると演出が出ます。', kids: ['kit-piggybank', 'kit-color-giftbox', 'kit-beer', 'kit-potion', 'kit-heart-potion', 'kit-star-potion', 'kit-cake', 'kit-kusudama', 'kit-neon-heart-stage'] },
  'b-giftmove': { name: 'ギフトの動き', icon: '🎁', desc: '届いたギフトの絵が画面の中を動きます。動き方を選べます。', kids: ['kit-body-fall', 'kit-body-side', 'kit-body-target', 'kit-gift-slope', 'kit-gift-cannon', 'kit-gift-rolling', 'kit-gift-fall', 'kit-gift-aquarium', 'kit-gift-balloon'] },
  'b-likemove': { name: 'いいねの動き', icon: '❤️', desc: 'いいねに合わせて画面が動きます。', kids: ['kit-like-fountain', 'kit-like-season', 'kit-like-runner'] },
  'b-deliver': { name: 'お届け', icon: '🚚', desc: '送った人の名前とギフトをキャラクターが届けます。', kids: ['kit-gift-chef', 'kit-gift-delivery'] },
  'b-timer': { name: 'タイマー', icon: '⏱️', desc: '時間や時刻を出します。計る・減らす・ギフトで延ばすを選べます。', kids: ['kit-stopwatch', 'kit-stream-timer', 'kit-marathon-timer', 'kit-clock', 'kit-newyear', 'kit-birthday', 'kit-schedule', 'kit-pomodoro'] },
  'b-counter': { name: 'カウンター', icon: '🔢', desc: '何を数えるかを選びます。ボタン・言葉・ギフト・フォロー・人数を数えられます。', kids: ['kit-simple-counter', 'kit-word-counter', 'kit-gift-counter', 'kit-follow-counter', 'kit-gift-unique'] },
  'b-sign': { name: '看板', icon: '💡', desc: '入れた文字を画面に出し続けます。見た目を選べます。', kids: ['kit-neon-sign', 'kit-led-board', 'kit-telop', 'kit-elemental'] },
};

/** The bundle of each kind that is in one. */
export const OV_BUNDLE_OF: ReadonlyMap<string, string> = new Map(
  Object.entries(OV_BUNDLES).flatMap(([id, { kids }]) => kids.map((kid) => [kid, id] as const)),
);

/** Bundles that there were. A star on one of them counts for its kinds. */
const OV_OLD_BUNDLES: Readonly<Record<string, readonly string[]>> = { 'b-top': ['kit-top-gift', 'kit-contrib-board'] };

/** The rankings are the program's own, and every account has them. */
export const OV_STATIC = {
  ranking: { name: 'ギフトランキング', desc: '視聴者のギフト累計を上位N人でランキング表示', triggers: ['gift'] },
  likeranking: { name: 'いいねランキング', desc: '視聴者のいいね累計を上位N人でランキング表示', triggers: ['like'] },
  commentranking: {
    name: 'コメントランキング',
    desc: '視聴者のコメント数を上位N人でランキング表示',
    triggers: ['comment'],
  },
} as const satisfies Record<string, { name: string; desc: string; triggers: readonly OverlayTrigger[] }>;
export type StaticCard = keyof typeof OV_STATIC;

export interface OverlayShelf {
  id: string;
  name: string;
  /** Other words that lead here, never shown. */
  aka?: string;
  /** Kinds, bundles and rankings, in their order. */
  cards: readonly string[];
}

// biome-ignore format: a line for each.
export const OV_SHELVES: readonly OverlayShelf[] = [
  { id: 'rank', name: 'ランキング', cards: ['ranking', 'likeranking', 'commentranking', 'kit-coin-podium', 'kit-top-gift', 'kit-throne', 'kit-contrib-board', 'kit-sponsor-banner'] },
  { id: 'goal', name: 'ゴール', aka: '目標', cards: ['goal-gift', 'goal-like', 'goal-follow', 'goal-comment', 'goal-sub', 'b-vessel', 'jar', 'pile', 'kit-gift-goal-stars', 'kit-xmas-tree', 'kit-travel', 'kit-sushi', 'kit-like-garden', 'kit-challenge', 'kit-campaign-bar'] },
  { id: 'move', name: 'エフェクト', aka: '動き 演出', cards: ['comment-flow', 'kit-tinanago', 'b-comment', 'b-giftmove', 'b-likemove', 'b-deliver', 'kit-gift-snake', 'kit-level-alert', 'kit-cut-in', 'kit-emote-wall', 'kit-viewer-avatars', 'kit-penlight'] },
  { id: 'play', name: '企画', aka: '抽選 くじ あそび ゲーム', cards: ['roulette-wheel', 'kit-gacha', 'kit-auction', 'kit-omikuji', 'kit-omikuji-box', 'kit-garagara', 'kit-fukubukuro', 'kit-dice', 'kit-chinchiro', 'kit-topic-slot', 'kit-bingo', 'kit-battle-counter', 'kit-vote', 'kit-quiz', 'kit-streamer-boss'] },
  { id: 'collect', name: 'コレクション', aka: '記録 あつめ', cards: ['attendance', 'gallery', 'kit-gift-gallery', 'kit-prefecture-map', 'kit-birthday-366', 'kit-level-collection', 'kit-stamp-album', 'kit-attendance-board', 'kit-like-pet'] },
  { id: 'show', name: '情報', aka: '常時 テロップ 表示', cards: ['b-timer', 'b-counter', 'b-sign', 'kit-like-ranking', 'kit-gift-menu', 'kit-song-request', 'kit-end-credits', 'kit-sns', 'kit-waiting-scene', 'kit-word-cloud'] },
  { id: 'battle', name: 'バトル', cards: ['battle', 'battle-mist'] },
  { id: 'disturb', name: '妨害', cards: ['captcha-icon', 'captcha', 'mosaic'] },
];

const byId = new Map(NEW_OVERLAYS.map((kind) => [kind.id, kind]));

export function ovById(id: string): OverlayKind | undefined {
  return byId.get(id);
}

/** What stands for it on a shelf and among the favourites: the kind itself, or its bundle. */
export function cardOf(id: string): string {
  return OV_BUNDLE_OF.get(id) ?? id;
}

export function ovShelfOf(id: string): OverlayShelf | undefined {
  return OV_SHELVES.find(({ cards }) => cards.includes(cardOf(id)));
}

/** Stars that were given before a bundle was made or taken apart still stand where they belong. */
export function favouritesNow(stored: readonly string[]): string[] {
  const kinds = stored.flatMap((id) => (Object.hasOwn(OV_OLD_BUNDLES, id) && OV_OLD_BUNDLES[id]) || [id]);
  return [...new Set(kinds.map(cardOf))];
}
