import type { OverlaySettings } from '../../../../../rules/overlay/overlay-settings.ts';
import type { FormColumn } from './rows.ts';

/** Which numbers it shows stands beside these. */
export const SMART_BAR: FormColumn<OverlaySettings> = {
  title: 'スマートバー（配信下部バー用）',
  icon: 'trophy',
  rows: [
    { key: 'barTheme', label: 'テーマ' },
    { key: 'barHeight', label: 'バーの高さ', unit: 'px' },
    { key: 'barFontScale', label: '文字サイズ', unit: '%' },
    { key: 'barIconScale', label: 'アイコンサイズ', unit: '%' },
    { key: 'barBgOpacity', label: '背景の透過度（スタンダードだけ）', unit: '%' },
    { key: 'barBgColor', label: '背景色（スタンダードだけ）' },
  ],
};

export const WINS: FormColumn<OverlaySettings> = {
  rows: [
    { key: 'winGoal', label: '勝利ゴール（Win目標）' },
    { key: 'winShowGoal', label: 'Win に「/ ゴール」を出す' },
  ],
};
