/*
 * Describes the settings form of a ranking card as data: which field stands in which column, with
 * its label, step and unit. The card draws the columns of basicsOf openly and folds DETAILS away.
 * Rows with isShown depend on the chosen layout: "tier" has no width or row padding, "slim" no
 * corner radius.
 */
import type { RankingSettings } from '../../../../../rules/overlay/overlay-settings.ts';
import type { FormColumn } from '../../looks/index.ts';

type Column = FormColumn<RankingSettings>;

/**
 * Keyed by the setting's own type, so a new layout doesn't compile until it has a label here.
 */
const LAYOUTS: Record<RankingSettings['rankLayout'], string> = {
  bar: 'バー',
  list: 'リスト',
  slim: 'スリム',
  podium: '表彰台',
  tier: 'ワイド',
};

/** Each group keeps its place, whatever the chosen layout hides. */
export const basicsOf = (name: string): readonly Column[] => [
  {
    rows: [
      { key: 'rankTheme', label: 'テーマ' },
      { key: 'rankLayout', label: '並べ方', choices: LAYOUTS, isOpen: true },
      { key: 'rankTitle', label: 'タイトル（空で非表示）', placeholder: `例：${name}` },
    ],
  },
  {
    rows: [
      { key: 'rankCount', label: '表示人数' },
      // As wide as its people need.
      { key: 'rankWidth', label: '横幅', step: 10, unit: 'px', isShown: ({ rankLayout }) => rankLayout !== 'tier' },
      { key: 'rankRowPad', label: '行の詰め具合', unit: 'px', isShown: ({ rankLayout }) => rankLayout !== 'tier' },
      // Its ends are always round.
      { key: 'rankRadius', label: '角丸', unit: 'px', isShown: ({ rankLayout }) => rankLayout !== 'slim' },
    ],
  },
  {
    rows: [
      { key: 'rankTextColor', label: '文字色' },
      { key: 'rankRowColor', label: '行カードの色（スタンダードだけ）' },
      { key: 'rankShowAvatar', label: 'アバターを表示する' },
      { key: 'rankShowNumber', label: '順位番号を表示する' },
      { key: 'rankShowGauge', label: 'ゲージを表示する' },
      { key: 'rankEnabled', label: 'ランキングを表示する' },
    ],
  },
];

/**
 * The two opacities are on different scales: rankOpacity steps by 5 in percent with a factor of
 * 100, rankRowOpacity by a plain 0.05.
 */
export const DETAILS: Column = {
  rows: [
    { key: 'rankRowOpacity', label: '行カードの透明度（スタンダードだけ）', step: 0.05 },
    { key: 'rankOpacity', label: '全体の不透明度', step: 5, unit: '%', times: 100 },
    { key: 'rankBorderWidth', label: '枠の太さ', unit: 'px' },
  ],
};
