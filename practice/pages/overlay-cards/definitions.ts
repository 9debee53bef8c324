/*
 * Describes the settings and test buttons of each overlay module as plain data. MODULES is the
 * table that the runtime reads: when a module registers, its definition is called once for each of
 * its kinds and the result kept under that kind. An overlay's page takes the defaults from there
 * and lays the stored settings over them. The helpers before the table make fields and whole
 * definitions that several modules share, so a change to one of them reaches each module that uses
 * it.
 */
import type { CardDefinition, CardField } from '../../../src/rules/overlay/card-definition.ts';
import { asList, asRecord, clamp, numberOr } from '../../../src/rules/values.ts';
import { MACHINES, WHEEL, weighted } from './lists.ts';

/**
 * The overlays that the member site offers to everybody, a line for each of its modules. Together they have every kind of
 * field and every way of testing.
 */

interface Module {
  kinds: readonly string[];
  /**
   * A function, so that what it reads from window is read when the module registers and not when
   * this table loads.
   */
  definition(): CardDefinition;
}

/**
 * The themes come from window at the time of the call. Without QvrTheme the list is empty, but the
 * default stays 'standard', which the overlay's page falls back on too.
 */
const theme = (): CardField => ({
  k: 'colorTheme',
  type: 'enum',
  label: 'テーマ',
  values: window.QvrTheme?.options() ?? [],
  def: 'standard',
});
const title = (def: string): CardField => ({ k: 'title', type: 'text', label: 'タイトル（空で非表示）', max: 24, def });
/**
 * A factor around 1. This object and textColor are shared by many definitions, so whoever changes
 * one in place changes it for all of them.
 */
const scale: CardField = { k: 'size', type: 'float', label: '大きさ', min: 0.5, max: 2, def: 1 };
const textColor: CardField = { k: 'textColor', type: 'color', label: '文字色', def: '#ffffff' };
const people = (def: number): CardField => ({ k: 'count', label: '表示人数', min: 1, max: 10, def, unit: '人' });
/**
 * The coins for a subscription appear only while trigSub is on. Its showIf refers to the key, so
 * the two fields have to be spread together.
 */
const subscriptions: readonly CardField[] = [
  { k: 'trigSub', type: 'bool', label: 'サブスクでも動かす', def: false },
  {
    k: 'subCoins',
    label: 'サブスク1件を何コインと数えるか',
    min: 0,
    max: 5000,
    slideMax: 1000,
    def: 300,
    showIf: { k: 'trigSub', in: true },
  },
];

/**
 * The first test leaves the coins open, and only the second fixes them, at 1000.
 */
const GIFT_TESTS = [{ label: 'ふつうのギフト' }, { label: '高いギフト', short: '高い', coins: 1000 }];

/**
 * The key matters beyond this field: tests with coinsFrom 'full' take their amount from it. A
 * module that has such a test must have this field as well.
 */
const full = (def: number): CardField => ({
  k: 'full',
  label: 'いっぱいになるコイン',
  min: 1,
  max: 100_000,
  slideMax: 1000,
  def,
  hint: 'いっぱいになると、もう一度はじめからたまります',
});

/**
 * Shared by jar and pile. The third test refers to the full field, so with the default it stands
 * for 300 coins, and it follows when the streamer sets another amount.
 */
const vessel = (): CardDefinition => ({
  settings: [scale, full(300), { k: 'special', type: 'gift', label: '大きく落ちるギフト', def: '' }, ...subscriptions],
  tests: [
    { label: 'ふつうのギフト' },
    { label: '高いギフト', short: '高い', coins: 1000 },
    { label: 'いっぱいになるギフト', short: 'いっぱい', coinsFrom: 'full' },
  ],
});

/**
 * A module's own fields go between the title and the text colour. The throne, for example, gets
 * theme, title, crown, count and textColor, in that order.
 */
const ranking = (def: string, ...own: CardField[]): CardDefinition => ({
  settings: [theme(), title(def), ...own, textColor],
  tests: GIFT_TESTS,
});
const ownPicture: CardField = {
  k: 'crown',
  type: 'image',
  label: '1位に付ける絵',
  def: '',
  hint: '正方形の絵がきれいに出ます',
};

/**
 * Both omikuji kinds use this. The default word is also among the sample comments of the overlay's
 * page, so a preview can show a draw that a comment has set off.
 */
const fortunes = (): CardDefinition => ({
  settings: [
    { k: 'list', type: 'omikuji', label: '運勢', def: weighted('大吉', '吉', '中吉', '小吉', '末吉', '凶') },
    scale,
    { k: 'word', type: 'text', label: '合言葉', max: 20, def: '!おみくじ' },
    { k: 'trigSub', type: 'bool', label: 'サブスクでも引く', def: false },
  ],
});

/**
 * The three words are one string with tabs between them. A default needs two tabs and at most
 * eight characters in each part: 'お誕生日', 'おめでとう' and '！' fit.
 */
const countdown = (def: string): CardDefinition => ({
  settings: [
    scale,
    textColor,
    { k: 'words', type: 'text', label: '0時に出す言葉', parts: 3, partMax: 8, def },
    { k: 'seconds', type: 'bool', label: '秒を出す', def: true },
  ],
});

const quiz = (): CardDefinition => ({
  settings: [
    { k: 'count', label: '問題の数', min: 1, max: 10, def: 3, unit: '問' },
    { k: 'sec', label: '答える時間', min: 5, max: 120, def: 30, unit: '秒' },
  ],
});

/**
 * Starts with Sunday, so that a place in the list is the number that JavaScript's getDay gives for
 * the day.
 */
const WEEK = ['日曜日', '月曜日', '火曜日', '水曜日', '木曜日', '金曜日', '土曜日'];
/**
 * The numbers become strings, and a default has to be written so as well: ['0', '5', '6'] is
 * Sunday, Friday and Saturday.
 */
const DAYS = WEEK.map((day, index) => [String(index), day]);
/**
 * The keys are module names, the kinds inside are what a card is called. A key that starts with
 * 'kit-' makes the runtime insist that the kit is loaded first. A module that is not in this table
 * registers no kinds.
 */
export const MODULES: Readonly<Record<string, Module>> = {
  'goal-gauge': {
    kinds: ['goal-gift', 'goal-like', 'goal-follow', 'goal-comment', 'goal-sub'],
    // Five kinds get the same fields, each from a call of its own. A gradient is two colours
    // joined by a comma, and the default is the first of the presets.
    definition: () => ({
      settings: [
        theme(),
        title('今日の目標'),
        { k: 'goal', label: '目標', min: 1, max: 1_000_000, slideMax: 2000, def: 100 },
        {
          k: 'bar',
          type: 'gradient',
          label: 'ゲージの色',
          presets: ['#ffd34d,#ff7a45', '#53fc18,#14b8a6', '#c77dff,#3fa7ff', '#ff5c8a,#ffb020'],
          def: '#ffd34d,#ff7a45',
        },
        { k: 'percent', type: 'bool', label: '％を出す', def: true },
      ],
    }),
  },
  jar: { kinds: ['jar'], definition: vessel },
  pile: { kinds: ['pile'], definition: vessel },
  'kit-xmas-tree': {
    kinds: ['kit-xmas-tree'],
    // The tree fills at 500 coins by default, and its second test takes that amount through the
    // key full. The brightness field depends on two others, star and snow, so a change to the
    // values of snow has to be carried over to its showIf.
    definition: () => ({
      settings: [
        full(500),
        { k: 'star', type: 'bool', label: 'てっぺんの星を出す', def: true },
        {
          k: 'snow',
          type: 'enum',
          label: '雪',
          values: [
            ['off', 'なし'],
            ['few', 'すこし'],
            ['many', 'たくさん'],
          ],
          def: 'few',
        },
        {
          k: 'glow',
          label: '星の明るさ',
          unit: '%',
          def: 70,
          showIf: [
            { k: 'star', in: true },
            { k: 'snow', in: ['few', 'many'] },
          ],
        },
        { k: 'subLine', type: 'bool', label: 'サブスクの人の名前を飾る', def: true },
      ],
      tests: [
        { label: '飾りが1つ付くギフト', short: '飾り', sub: 'どのギフトでも付きます' },
        { label: 'いっぱいになるギフト', short: 'いっぱい', coinsFrom: 'full' },
      ],
    }),
  },
  'comment-flow': {
    kinds: ['comment-flow'],
    // The key size means pixels here, from 16 to 96, and not the factor of the shared scale field.
    // Swapping one for the other would turn a stored 40 into forty times the size.
    definition: () => ({
      settings: [
        { k: 'size', label: '文字の大きさ', min: 16, max: 96, def: 40, unit: 'px' },
        { k: 'seconds', label: '流れる時間', min: 3, max: 20, def: 8, unit: '秒' },
        textColor,
        {
          k: 'wordColors',
          type: 'wordColors',
          label: '言葉ごとの色',
          def: [
            { word: '草', color: '#53fc18' },
            { word: '8888', color: '#ffd34d' },
          ],
        },
        { k: 'names', type: 'bool', label: '名前も流す', def: false },
      ],
    }),
  },
  'kit-tinanago': {
    kinds: ['kit-tinanago'],
    // The keys of ticons are the values of the enum, so a new value needs an entry there too. Each
    // test names its kind, since this overlay answers comments as well as gifts.
    definition: () => ({
      settings: [
        {
          k: 'by',
          type: 'enum',
          label: '何で出てくるか',
          values: [
            ['all', 'ぜんぶ'],
            ['comment', 'コメントだけ'],
            ['gift', 'ギフトだけ'],
          ],
          ticons: { all: 'chat like gift', comment: 'chat', gift: 'gift' },
          def: 'all',
        },
        scale,
        { k: 'seconds', label: '出ている時間', min: 3, max: 30, def: 8, unit: '秒' },
      ],
      tests: [
        { label: 'コメント', kind: 'comment', sub: 'ひとこと付きで出てきます' },
        { label: 'ギフト', kind: 'gift' },
      ],
    }),
  },
  battle: {
    kinds: ['battle'],
    // The win field points to winSound by its key, so renaming the one means changing the other.
    definition: () => ({
      settings: [
        {
          k: 'win',
          type: 'bool',
          play: true,
          playLabel: '勝ちの動画',
          label: '勝ったとき',
          sound: 'winSound',
          def: true,
        },
        { k: 'winSound', type: 'bool', inRow: true, def: true },
        { k: 'lose', type: 'bool', play: true, playLabel: '負けの動画', label: '負けたとき', def: true },
      ],
    }),
  },
  'battle-mist': {
    kinds: ['battle-mist'],
    // The values are numbers and count the digits that are rounded away: 0 shows the exact score,
    // 1 goes by tens and 2 by hundreds.
    definition: () => ({
      settings: [
        textColor,
        {
          k: 'digits',
          type: 'enum',
          label: '点のけた',
          values: [
            [0, 'ぴったり'],
            [1, '10点ごと'],
            [2, '100点ごと'],
          ],
          def: 0,
        },
      ],
    }),
  },
  gallery: {
    kinds: ['gallery'],
    // The columns are bare numbers, without a label beside each value as the other enums have.
    definition: () => ({
      settings: [
        { k: 'columns', type: 'enum', label: '列', values: [3, 4, 5, 6], def: 4 },
        { k: 'ground', type: 'color', label: '台紙の色', def: '#2b2733' },
      ],
    }),
  },
  attendance: {
    kinds: ['attendance'],
    // The days are kept as strings, as DAYS has them; numbers in the default would match none of
    // its values.
    definition: () => ({
      settings: [
        theme(),
        {
          k: 'rule',
          type: 'text',
          label: 'カレンダーの下に出す文',
          rows: 3,
          max: 120,
          def: 'コメントかギフトで出席！',
        },
        { k: 'days', type: 'checks', label: '配信する曜日', values: DAYS, def: ['0', '5', '6'] },
      ],
    }),
  },
  'roulette-wheel': {
    kinds: ['roulette-wheel'],
    // The help entry only explains and has no default, so it adds nothing but an undefined value
    // to the page's defaults.
    definition: () => ({
      settings: [
        {
          k: 'help',
          type: 'info',
          label: '回り方の説明',
          title: 'ルーレットの回り方',
          html: '<p>ギフトが届くと回り、止まった所が当たりです。</p><p>続けて届いたぶんは、順番に回ります。</p>',
        },
        {
          k: 'wheel',
          type: 'wheel',
          label: 'ルーレット',
          def: WHEEL,
        },
        scale,
        theme(),
        { k: 'spinSeconds', label: '回る時間', min: 2, max: 15, def: 5, unit: '秒' },
      ],
    }),
  },
  'kit-gacha': {
    kinds: ['kit-gacha'],
    definition: () => ({
      settings: [
        {
          k: 'gacha',
          type: 'gacha',
          label: 'ガチャ',
          def: MACHINES,
          /** Lists from before there were three machines become the first one's. */
          norm(value) {
            const { sets, prizes, ...stored } = asRecord(value);
            // Only a list of exactly three sets is taken as it is. Otherwise the old prizes go to
            // the first machine, and null holds the places of the other two.
            const lists = Array.isArray(sets) && sets.length === 3 ? sets : [prizes, null, null];
            // The order decides: stored values replace the defaults above them, and sets comes
            // last, built from the lists just chosen.
            return {
              active: 0,
              names: MACHINES.names,
              designs: MACHINES.designs,
              trig: MACHINES.trigDef,
              ...stored,
              sets: lists.map((list, index) => {
                const rows = asList(list).map(asRecord);
                // Keeps only the text and the number of a prize. A number of 250 becomes 99, 0
                // becomes 1, and one that is missing becomes 5.
                const prizesOf = rows.map(({ t, n }) => ({ t: String(t ?? ''), n: clamp(numberOr(n, 5), 1, 99) }));
                // A machine needs at least two prizes. With fewer it gets the default list of the
                // same place, so the result has three usable sets.
                return prizesOf.length >= 2 ? prizesOf : MACHINES.sets[index];
              }),
            };
          },
        },
        scale,
      ],
    }),
  },
  'kit-omikuji': { kinds: ['kit-omikuji'], definition: fortunes },
  'kit-omikuji-box': { kinds: ['kit-omikuji-box'], definition: fortunes },
  'kit-garagara': {
    kinds: ['kit-garagara'],
    definition: () => ({
      settings: [
        {
          k: 'prizes',
          type: 'omikuji',
          label: '賞',
          unit: '賞',
          min: 2,
          max: 8,
          ph: '賞の名前',
          add: '新しい賞',
          sub: '景品',
          addSub: 'ひみつ',
          // The first five places have colours of their own, and from the sixth on they share one:
          // index 4 gives '#f5f5f5', index 5 and above '#9b59b6'.
          colOf: (_entry, index) => ['#e8b923', '#d23b3b', '#2f7fd1', '#3aa655', '#f5f5f5'][index] ?? '#9b59b6',
          def: [
            { t: '1等', p: 'リクエスト曲', n: 1 },
            { t: '2等', p: 'モノマネ', n: 5 },
            { t: '3等', p: 'お礼の一言', n: 20 },
            { t: 'はずれ', p: 'ティッシュ', n: 40 },
          ],
        },
        scale,
        { k: 'trigSub', type: 'bool', label: 'サブスクでも回す', def: false },
      ],
    }),
  },
  'kit-fukubukuro': {
    kinds: ['kit-fukubukuro'],
    // The gifts are stored by name. The preview looks for such names in the settings, so its
    // samples are mostly gifts that open the bag.
    definition: () => ({
      settings: [
        { k: 'openers', type: 'gifts', label: '福袋を開けるギフト', def: ['Rose', 'Doughnut'] },
        scale,
        { k: 'trigSub', type: 'bool', label: 'サブスクでも開ける', def: false },
      ],
    }),
  },
  'kit-chinchiro': {
    kinds: ['kit-chinchiro'],
    // A subscription only sets off a throw here, so trigSub stands without the field for its worth
    // in coins.
    definition: () => ({
      settings: [
        { k: 'word', type: 'text', label: '合言葉', max: 20, def: '!チンチロ' },
        { k: 'names', type: 'bool', label: '振った人の名前を出す', def: true },
        { k: 'trigSub', type: 'bool', label: 'サブスクでも振る', def: false },
      ],
    }),
  },
  'kit-like-pet': {
    kinds: ['kit-like-pet'],
    // Counts likes, not coins, and so has limits of its own instead of the shared full field. The
    // key is still full, as with the other overlays that fill up.
    definition: () => ({
      settings: [
        { k: 'pet', type: 'text', label: 'ペットの名前', max: 12, def: 'もちまる' },
        { k: 'full', label: '大きくなるいいね', min: 10, max: 100_000, slideMax: 5000, def: 500 },
        { k: 'hearts', type: 'bool', label: 'ハートを飛ばす', def: true },
      ],
    }),
  },
  'kit-auction': {
    kinds: ['kit-auction'],
    // The second test carries an act instead of a gift. The overlay's page hands the key of an act
    // command to the drawing, and as the label says, the real auction starts as well.
    definition: () => ({
      settings: [
        title('いまの品'),
        { k: 'seconds', label: '締め切りまで', min: 10, max: 600, slideMax: 300, def: 60, unit: '秒' },
        people(3),
      ],
      tests: [
        { label: 'ふつうのギフト' },
        { label: 'スタートする', short: 'スタート', act: 'start', sub: '本番も始まります' },
      ],
    }),
  },
  'kit-coin-podium': {
    kinds: ['kit-coin-podium'],
    // The only ranking that can count subscriptions; both of their fields come along, after the
    // picture.
    definition: () => ranking('コイン表彰台', ownPicture, ...subscriptions),
  },
  'kit-top-gift': { kinds: ['kit-top-gift'], definition: () => ranking('いちばん大きいギフト', ownPicture) },
  'kit-throne': { kinds: ['kit-throne'], definition: () => ranking('王座', ownPicture, people(1)) },
  'kit-clock': {
    kinds: ['kit-clock'],
    // The file name in pics has {v} where the value belongs, so a new face needs a picture named
    // after its value.
    definition: () => ({
      settings: [
        {
          k: 'face',
          type: 'enum',
          label: '形',
          values: [
            ['digital', 'デジタル'],
            ['round', '丸い時計'],
            ['none', '文字だけ'],
          ],
          pics: '/overlays/clock-{v}.svg',
          def: 'digital',
        },
        scale,
        textColor,
        { k: 'seconds', type: 'bool', label: '秒を出す', def: true },
      ],
    }),
  },
  'kit-newyear': { kinds: ['kit-newyear'], definition: () => countdown('あけまして\tおめでとう\tございます') },
  'kit-birthday': { kinds: ['kit-birthday'], definition: () => countdown('お誕生日\tおめでとう\t！') },
  captcha: { kinds: ['captcha-icon', 'captcha'], definition: quiz },
  'kit-win-goal': {
    kinds: ['kit-win-goal'],
    // The default must be the first part of one of the pairs, 'row' here, since that part is
    // stored and the second is only the label.
    definition: () => ({
      settings: [
        {
          k: 'shape',
          type: 'enum',
          label: '形',
          values: [
            ['row', '横に並べる'],
            ['column', '縦に並べる'],
            ['goal', 'ゴールだけ'],
          ],
          def: 'row',
        },
        textColor,
        { k: 'frame', type: 'bool', label: '枠を付ける', def: true },
      ],
    }),
  },
};
