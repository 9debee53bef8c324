import type { OverlaySettings } from '../../../rules/overlay/overlay-settings.ts';
import { CELL_LAYOUTS, FITS, FONTS, TRANSITIONS } from '../../editor/overlay/looks/form/gift-list.ts';
import type { LookRows } from '../../editor/overlay/looks/form/look-columns.tsx';
import type { FormColumn } from '../../editor/overlay/looks/form/rows.ts';

type Column = FormColumn<OverlaySettings>;

export const LAYOUTS: Readonly<Record<string, string>> = { list: '一覧', 'flag-rotation': 'フラグ別ローテーション' };
const THEMES = { classic: 'クラシック', neon: 'ネオン', glass: 'グラス', compact: 'コンパクト' };

const isSideBySide = ({ cellLayout }: OverlaySettings) => cellLayout === 'side';
const isOverlapping = (settings: OverlaySettings) => !isSideBySide(settings);
const isRotating = ({ layout }: OverlaySettings) => layout === 'flag-rotation';

const BASICS: readonly Column[] = [
  {
    rows: [
      { key: 'layout', label: 'レイアウト', choices: LAYOUTS },
      { key: 'theme', label: 'テーマ（見た目）', choices: THEMES, isShown: (settings) => !isRotating(settings) },
      { key: 'theme', label: 'テーマ（見た目）', choices: { classic: THEMES.classic }, isShown: isRotating },
      { key: 'itemsPerRow', label: '1行あたりのアイテム数' },
      { key: 'rowsPerPage', label: '1ページの行数' },
      { key: 'itemWidth', label: 'アイテムサイズ', unit: 'px' },
    ],
  },
  {
    rows: [
      { key: 'cellLayout', label: 'セルレイアウト', choices: CELL_LAYOUTS },
      { key: 'fontFamily', label: 'フォント', choices: FONTS },
      { key: 'fontSizePercent', label: '文字サイズ', step: 0.5 },
    ],
  },
  {
    rows: [
      { key: 'showFunctionName', label: '機能名を表示', colour: 'nameColor' },
      { key: 'giftBorderEnabled', label: 'ギフト枠を表示', colour: 'giftBorderColor' },
      { key: 'flagFrameColor', label: 'アイテム枠にフラグ色を反映（フラグ別ローテーション用）' },
      { key: 'flagProgress', label: '進行バーを表示（フラグ別ローテーション用）' },
    ],
  },
];

const DETAILS: readonly Column[] = [
  {
    title: 'レイアウト',
    icon: 'grid',
    rows: [
      { key: 'expandLastItem', label: '最後の行を均等に広げる' },
      { key: 'itemHeight', label: 'アイテムの高さ', unit: 'px' },
      { key: 'itemGap', label: 'アイテム余白', unit: 'px' },
      { key: 'itemBorderRadius', label: 'アイテムのボーダー半径', unit: 'px' },
      { key: 'cellBgOpacity', label: 'アイテム背景の透明度', unit: '%' },
    ],
  },
  {
    title: '機能画像',
    icon: 'image',
    rows: [
      { key: 'actionImageEnabled', label: '機能画像を表示' },
      { key: 'sideReverse', label: '左右反転', isGrey: isOverlapping },
      { key: 'sideGap', label: 'アイコンの間隔', unit: 'px', isGrey: isOverlapping },
      { key: 'actionImageScale', label: '機能画像のスケール', step: 0.05, isGrey: isSideBySide },
      { key: 'actionImageOffsetX', label: '機能画像の左右', unit: '%', isGrey: isSideBySide },
      { key: 'actionImageOffsetY', label: '機能画像の上下', unit: '%', isGrey: isSideBySide },
      { key: 'hideActionImageOverflow', label: '機能画像のオーバーフローを隠す' },
      { key: 'giftImgBorderEnabled', label: 'ギフト画像の縁取り', colour: 'giftImgBorderColor' },
      { key: 'giftImgBorderWidth', label: 'ギフト画像の縁取りの太さ', step: 0.1, unit: 'px' },
      { key: 'actImgBorderEnabled', label: '機能画像の縁取り', colour: 'actImgBorderColor' },
      { key: 'actImgBorderWidth', label: '機能画像の縁取りの太さ', step: 0.1, unit: 'px' },
    ],
  },
  {
    title: '文字・ページ',
    icon: 'edit',
    rows: [
      { key: 'nameOffsetY', label: '文字の上下', unit: 'px' },
      { key: 'textOutlineEnabled', label: '文字の縁取り', colour: 'textOutlineColor' },
      { key: 'textOutlineWidth', label: '縁取りの太さ', step: 0.5, unit: 'px' },
      { key: 'pageTransition', label: 'ページ切替', choices: TRANSITIONS },
      { key: 'pageDurationSec', label: 'ページ切替秒数', unit: '秒' },
    ],
  },
];

const BACKGROUND: Column = {
  title: '背景',
  icon: 'film',
  rows: [
    { key: 'bgEnabled', label: '背景を表示' },
    { key: 'bgFit', label: '背景フィット', choices: FITS },
    { key: 'bgOpacity', label: '背景の不透明度', unit: '%' },
  ],
};

const SMART_BAR: Column = {
  title: 'スマートバー（配信下部バー用）',
  icon: 'trophy',
  rows: [
    { key: 'barHeight', label: 'バーの高さ', unit: 'px' },
    { key: 'barFontScale', label: '文字サイズ', unit: '%' },
    { key: 'barIconScale', label: 'アイコンサイズ', unit: '%' },
    { key: 'barBgOpacity', label: '背景の透過度', unit: '%' },
    { key: 'barBgColor', label: '背景色' },
  ],
};

const WINS: Column = { rows: [{ key: 'winGoal', label: '勝利ゴール（Win目標）' }] };

export const LOOK_ROWS: LookRows = {
  basics: BASICS,
  details: DETAILS,
  background: BACKGROUND,
  bar: SMART_BAR,
  wins: WINS,
};
