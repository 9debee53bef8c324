/** What the practice store begins with: works of every kind, and a streamer who sells some. */
import type {
  Creator,
  CreatorProfile,
  GoneWork,
  SellerWork,
  StoreWork,
} from '../../../src/rules/editor/store-records.ts';

const DAY = 86_400_000;
/** The practice streamer's id as a creator. */
export const ME = 7;

export const KIND_LABELS = { overlay: 'オーバーレイ', game: 'ブラウザのゲーム', exe: 'PC ゲーム' };
/**
 * Encoding keeps a title in one piece of the path: Polar Games becomes /covers/Polar%20Games. Must
 * stand above SHOPS, which calls it while the module loads.
 */
export const coverOf = (title: string) => `/covers/${encodeURIComponent(title)}`;

/**
 * Keyed by the shop number as text, which is how WORKS looks them up. The streamer's own shop
 * isn't here; the store adds it under ME.
 */
export const SHOPS: Readonly<Record<string, CreatorProfile>> = {
  1: {
    name: 'はなび工房',
    bio: '花火とおみくじのオーバーレイを作っています',
    links: { x: 'https://x.example/hanabi', youtube: 'https://youtube.example/@hanabi' },
    logo: coverOf('はなび工房'),
  },
  2: { name: 'Polar Games', links: { twitch: 'https://twitch.example/polar' }, logo: coverOf('Polar Games') },
};

/**
 * A seed has to give these four fields. Any other field of a work is optional and replaces the
 * value that WORKS would fill in.
 */
type Seed = Pick<StoreWork, 'title' | 'kind' | 'price' | 'uses'> & Partial<StoreWork>;

/**
 * The order matters, because a work's id is its place in this list, counted from 1. OWNED refers
 * to 4 (みんなでレース), 5 (ボスを倒せ) and 9 (玉入れ大会), so a seed put in before them would change what the
 * streamer has.
 */
const SEEDS: readonly Seed[] = [
  {
    title: '打ち上げ花火カウンター',
    kind: 'overlay',
    price: 0,
    uses: 340,
    shop: 1,
    description: 'ギフトの数だけ花火が上がります',
  },
  { title: 'ギフトの雨', kind: 'overlay', price: 500, uses: 1280, shop: 1, description: 'コインが空から降ってきます' },
  { title: '今日のおみくじ', kind: 'game', price: 0, uses: 340, shop: 1, isNew: true },
  {
    title: 'みんなでレース',
    kind: 'game',
    price: 300,
    plan: 'month',
    uses: 88,
    shop: 2,
    description: 'コメントした人が走ります',
  },
  { title: 'ボスを倒せ', kind: 'exe', price: 1200, plan: 'month', uses: 45, shop: 2 },
  { title: 'ネコのたわむれ', kind: 'exe', price: 0, uses: 12, shop: 2, platforms: ['tiktok'] },
  { title: '流れる星空', kind: 'overlay', price: 100, uses: 0, shop: 9, by: 'Hoshi', isNew: true },
  { title: '名無しの時計', kind: 'overlay', price: 0, uses: 3, platforms: ['youtube', 'twitch'] },
  { title: '玉入れ大会', kind: 'game', price: 800, uses: 61, shop: 2 },
];

export const WORKS: readonly StoreWork[] = SEEDS.map((seed, index) => {
  // No profile is found for a seed without a shop, nor for shop 9, so by and logo become null.
  // 流れる星空 still gets a name, as its seed gives by itself.
  const profile = SHOPS[String(seed.shop)];
  // The seed is spread last, so its own plan, platforms or isNew win over these defaults. Each
  // work is published a day after the one before: the first on 1 November, the ninth on 9
  // November.
  return {
    id: index + 1,
    kindLabel: KIND_LABELS[seed.kind],
    by: profile?.name ?? null,
    logo: profile?.logo ?? null,
    // One has no picture yet.
    thumb: seed.title === '流れる星空' ? null : coverOf(seed.title),
    plan: 'once',
    platforms: ['tiktok', 'youtube', 'twitch', 'kick'],
    runs: seed.kind === 'exe' ? 'pc' : 'web',
    isNew: false,
    publishedAt: Date.parse('2025-11-01') + index * DAY,
    owned: false,
    ...seed,
  };
});

/**
 * Kept apart from WORKS, so the store lists it as gone, and a request to get or use 90 finds no
 * work.
 */
export const GONE: readonly GoneWork[] = [
  { id: 90, title: '消えた宝箱', by: 'Hoshi', kind: 'game', kindLabel: KIND_LABELS.game, refunded: true },
];

/** What the practice streamer has got before: one work pays monthly until it ends, of another the payment failed. */
export const OWNED = {
  4: { paused: false, cancelAt: Date.now() + 20 * DAY },
  5: { paused: true, cancelAt: 0 },
  9: null,
};

export const TERMS = `<h3>クリエイター規約（練習用）</h3><p>自分で作った物だけを出してください。代金の 70% があなたの分です。</p>
<p><a href="/store-kit/">くわしい決まり</a></p>`;

/**
 * The sums fit together: 12,600 ready less a fee of 250 and tax of 1,286 leaves 11,064 to get, and
 * 31 owners at 500 make sales of 15,500. The works show each status once. 102 is a new version of
 * 101, and its id below 1000 keeps it waiting. Times count from when the module loads.
 */
export const SELLER: { creator: Creator; shop: CreatorProfile; works: readonly SellerWork[] } = {
  creator: {
    state: 'approved',
    abroad: true,
    residence: 'jp',
    payout: { state: 'begun', label: '本人確認の途中です', due: 2 },
    balance: {
      ready: 12_600,
      fee: 250,
      tax: 1286,
      get: 11_064,
      waiting: 2100,
      nextReadyAt: Date.now() + 3 * DAY,
      sending: 0,
      autoAt: Date.now() + 120 * DAY,
      canRequest: true,
      years: [{ year: 2025, paid: 48_000, tax: 4900 }],
    },
  },
  shop: { name: '練習スタジオ', bio: '練習で作っています', links: {}, logo: null, invoiceNo: '' },
  works: [
    own(101, 'ok', 'コメントの花束', { price: 500, owners: 31, sales: 15_500 }),
    own(102, 'waiting', 'コメントの花束', { price: 500, replaces: 101 }),
    own(103, 'off', '雪の窓', { price: 300, plan: 'month', owners: 4, sales: 3600 }),
    own(104, 'back', '光る枠', { reviewNote: '2枚目の写真に、ほかの人の名前が写っています。' }),
    own(105, 'ng', '宝さがし', { kind: 'game', ng: ['index.html がありません', 'cookie を使っています'] }),
    own(106, 'uploading', '途中の作品', {}),
    own(107, 'stopped', '古い時計', { reviewNote: '権利の確認ができませんでした。' }),
  ],
};

/** The practice site speaks no other languages. */
export const STATUS_LABELS = {
  ja: {
    uploading: 'アップロード中',
    ng: '検査で停止',
    waiting: '審査待ち',
    ok: '公開中',
    back: '差し戻し',
    off: '停止中',
    stopped: '提供停止',
  },
  en: {
    uploading: 'Uploading',
    ng: 'Stopped by the check',
    waiting: 'Waiting for review',
    ok: 'On sale',
    back: 'Sent back',
    off: 'Paused',
    stopped: 'Withdrawn',
  },
};

/**
 * Fills in a free overlay that is paid once; more comes last and can replace any of it. A function
 * declaration, so SELLER can call it from above. The label stays empty until a page asks in its
 * language.
 */
function own(id: number, status: SellerWork['status'], title: string, more: Partial<SellerWork>): SellerWork {
  return {
    id,
    title,
    description: `${title}です`,
    kind: 'overlay',
    price: 0,
    plan: 'once',
    platforms: ['tiktok', 'youtube'],
    status,
    statusLabel: '',
    thumb: `/api/web/store/thumb/${id}`,
    ...more,
  };
}
