import type { OverlaySettings } from '../../../../../rules/overlay/overlay-settings.ts';
import type { FormColumn } from './rows.ts';

type IsShown = (settings: OverlaySettings) => boolean;

/** Two columns beside a portrait picture have no cells to shape. */
const isSplit: IsShown = ({ layout }) => layout === 'split-lr';
const hasCells: IsShown = (settings) => !isSplit(settings);
const isSideBySide: IsShown = (settings) => hasCells(settings) && settings.cellLayout === 'side';
const isOverlapping: IsShown = (settings) => hasCells(settings) && settings.cellLayout !== 'side';

const LAYOUTS: Record<OverlaySettings['layout'], string> = {
  list: '一覧',
  'flag-rotation': 'フラグ別ローテーション',
  'split-lr': '左右に分ける（縦の画面）',
};
export const CELL_LAYOUTS: Record<OverlaySettings['cellLayout'], string> = { overlap: '重ね', side: '横並び' };
export const FONTS: Record<OverlaySettings['fontFamily'], string> = {
  default: '標準',
  mplus1p: 'M PLUS 1p',
  mplus1pblack: 'M PLUS 1p 極太',
  rounded: '丸ゴシック',
  serif: '明朝',
  mono: '等幅',
  pixel10: 'ピクセル(小)',
  pixel12: 'ピクセル(大)',
};
export const TRANSITIONS: Record<OverlaySettings['pageTransition'], string> = {
  slide: '横スライド',
  'slide-up': '縦スライド',
  fade: 'フェード',
  'slide-fade': 'スライド＋フェード',
  zoom: 'ズーム',
  flip: 'フリップ',
  none: 'なし',
};
export const FITS: Record<OverlaySettings['bgFit'], string> = {
  cover: '全体を覆う(cover)',
  contain: '全体を収める(contain)',
};

type Column = FormColumn<OverlaySettings>;

/** What nearly every streamer sets. */
export const GIFT_LIST_BASICS: readonly Column[] = [
  {
    rows: [
      { key: 'colorTheme', label: 'テーマ' },
      { key: 'layout', label: 'レイアウト', choices: LAYOUTS },
      { key: 'splitTop', label: '上からの位置', unit: '%', isShown: isSplit },
      { key: 'splitScale', label: '大きさ', unit: '%', isShown: isSplit },
      { key: 'splitWidth', label: '柱の幅', unit: '%', isShown: isSplit },
      { key: 'splitOpacity', label: '背景の濃さ', unit: '%', isShown: isSplit },
      { key: 'splitFontSize', label: '文字サイズ', unit: '%', isShown: isSplit },
      {
        label: 'マスの並び',
        parts: [
          { key: 'itemsPerRow', label: '横' },
          { key: 'rowsPerPage', label: '縦' },
        ],
        sign: '×',
        isShown: hasCells,
      },
      { key: 'itemWidth', label: 'マスの大きさ', unit: 'px', isShown: hasCells },
    ],
  },
  {
    rows: [
      { key: 'cellLayout', label: 'マスの形', choices: CELL_LAYOUTS, isShown: hasCells },
      { key: 'fontFamily', label: 'フォント', choices: FONTS },
      { key: 'fontSizePercent', label: '文字サイズ', step: 0.5, isShown: hasCells },
    ],
  },
  {
    rows: [
      { key: 'showFunctionName', label: '機能名', colour: 'nameColor' },
      { key: 'giftBorderEnabled', label: 'マスの枠', colour: 'giftBorderColor', isShown: hasCells },
      { key: 'giftFeedEnabled', label: '投げた人を表示' },
      { key: 'flagFrameColor', label: '枠をフラグの色にする', isShown: hasCells },
      {
        key: 'flagTag',
        label: 'フラグ名の札も出す',
        isShown: (settings) => hasCells(settings) && settings.flagFrameColor,
      },
      { key: 'flagProgress', label: 'フラグの進行バーを表示', isShown: ({ layout }) => layout === 'flag-rotation' },
    ],
  },
];

export const GIFT_LIST_DETAILS: readonly Column[] = [
  {
    title: 'マス',
    icon: 'grid',
    rows: [
      { key: 'itemHeight', label: 'マスの高さ', unit: 'px', isShown: hasCells },
      { key: 'itemGap', label: 'すき間', unit: 'px', isShown: hasCells },
      { key: 'itemBorderRadius', label: '角の丸み', unit: 'px', isShown: hasCells },
      { key: 'cellBgOpacity', label: '背景の濃さ', unit: '%', isShown: hasCells },
      { key: 'expandLastItem', label: '最後の行を広げる', isShown: hasCells },
    ],
  },
  {
    title: '機能画像',
    icon: 'image',
    rows: [
      { key: 'actionImageEnabled', label: '機能画像を出す' },
      { key: 'sideReverse', label: '左右反転', isShown: isSideBySide },
      { key: 'sideGap', label: 'アイコンの間隔', unit: 'px', isShown: isSideBySide },
      { key: 'actionImageScale', label: '大きさ', step: 0.05, isShown: isOverlapping },
      {
        label: '位置',
        parts: [
          { key: 'actionImageOffsetX', label: '左右', unit: '%' },
          { key: 'actionImageOffsetY', label: '上下', unit: '%' },
        ],
        sign: '/',
        isShown: isOverlapping,
      },
      { key: 'hideActionImageOverflow', label: 'はみ出しを隠す', isShown: hasCells },
      {
        label: '縁取り',
        parts: [
          { key: 'giftImgBorderEnabled', label: 'ギフト', colour: 'giftImgBorderColor' },
          { key: 'actImgBorderEnabled', label: '機能', colour: 'actImgBorderColor' },
        ],
      },
      {
        key: 'giftImgBorderWidth',
        label: 'ギフトの縁取りの太さ',
        step: 0.1,
        unit: 'px',
        isShown: (settings) => settings.giftImgBorderEnabled,
      },
      {
        key: 'actImgBorderWidth',
        label: '機能の縁取りの太さ',
        step: 0.1,
        unit: 'px',
        isShown: (settings) => settings.actImgBorderEnabled,
      },
    ],
  },
  {
    title: '文字・ページ',
    icon: 'edit',
    rows: [
      { key: 'nameOffsetY', label: '文字の上下', unit: 'px', isShown: hasCells },
      { key: 'textOutlineEnabled', label: '文字の縁取り', colour: 'textOutlineColor' },
      {
        key: 'textOutlineWidth',
        label: '縁取りの太さ',
        step: 0.5,
        unit: 'px',
        isShown: (settings) => settings.textOutlineEnabled,
      },
      {
        label: 'ページ送り',
        parts: [
          { key: 'pageTransition', label: '動き', bare: true, choices: TRANSITIONS },
          { key: 'pageDurationSec', label: '秒数', bare: true, unit: '秒' },
        ],
        sign: '/',
        isShown: hasCells,
      },
    ],
  },
];

/** Its picture has a part of its own. */
export const BACKGROUND: Column = {
  title: '背景',
  icon: 'film',
  rows: [
    { key: 'bgEnabled', label: '背景を出す' },
    { key: 'bgFit', label: '背景フィット', choices: FITS, isShown: ({ bgEnabled }) => bgEnabled },
    { key: 'bgOpacity', label: '背景の不透明度', unit: '%', isShown: ({ bgEnabled }) => bgEnabled },
  ],
};
