/** What the overlays draw from until the streamer changes it. The site itself draws from them, too. */

export const weighted = (...texts: string[]) =>
  texts.map((t, index) => ({ t, n: [5, 10, 20, 15, 10, 5, 2][index] ?? 5 }));

const WHEEL_COLOURS = ['#ff5c8a', '#ffb020', '#22c3b5', '#7b6cff', '#ff7a45', '#3fa7ff'];
/**
 * The colours start again after six, so the divisor has to match the length of WHEEL_COLOURS.
 */
const wheelItems = (...texts: string[]) => texts.map((t, index) => ({ t, c: WHEEL_COLOURS[index % 6] }));
/**
 * Names, sets and trigDef go by the same index: a list added to one needs its place in the others.
 */
export const WHEEL = {
  active: 0,
  names: ['ルーレット', 'ごほうび', '罰ゲーム'],
  themes: [],
  sets: [
    wheelItems('歌う', '踊る', 'モノマネ', 'もう1回', '休けい', '大当たり'),
    wheelItems('名前を呼ぶ', 'ハートのポーズ', 'リクエスト'),
    wheelItems('スクワット10回', 'すっぱい顔', '早口言葉'),
  ],
  trigDef: [{ gifts: ['Rose'] }, { gifts: ['Doughnut'] }, { gifts: ['Perfume'] }],
};

/**
 * In the first set the weights are 5, 10, 20, 15 and 10, so its third text has 20 of 60. The empty
 * gifts lists match no gift in draw.ts.
 */
export const MACHINES = {
  active: 0,
  names: ['ガチャ', 'ごほうびガチャ', '罰ゲームガチャ'],
  designs: ['red', 'blue', 'black'],
  sets: [
    weighted('お礼の一言', 'リクエスト曲', '変顔', 'もう1回', '大当たり'),
    weighted('名前を呼ぶ', 'ハグのポーズ', 'サイン'),
    weighted('腕立て10回', 'すっぱい顔', 'モノマネ'),
  ],
  trigDef: [{ gifts: ['Rose'] }, { gifts: [] }, { gifts: [] }],
};
