/*
 * Puts a gift list script on `window` for a game to mount and update. The game hands over rules,
 * effects and settings; the rules become short texts, and the whole list is drawn anew from them
 * each time. Nothing is remembered between drawings but the element in the handle.
 */
import type { GiftListInput, GiftListScript } from '../../../src/pages/editor/sets/game-settings/gift-list-script.ts';
import type { GameField, GameRule } from '../../../src/rules/editor/browser-games.ts';

/** The member site's gift list: what each gift does, in the middle of a game. */

const { FontCore } = window as { FontCore?: { fonts: GameField['options'] } };

/**
 * 'col' is not here and falls back to a single column in `draw`.
 */
const COLUMNS: Readonly<Record<string, string>> = { grid: '1fr 1fr', splitLR: '1fr 1fr', lanes: 'repeat(4, 1fr)' };

/**
 * `draw` falls back on each `def`, so these are more than a description of the fields. The font
 * can be chosen only if `FontCore` was on `window` when this module ran.
 */
const SETTINGS: readonly GameField[] = [
  { k: 'glOn', type: 'toggle', label: '一覧を出す', def: true },
  {
    k: 'glMode',
    type: 'select',
    label: '並べ方',
    def: 'col',
    options: [
      { v: 'col', label: '縦1列' },
      { v: 'grid', label: '並べる' },
      { v: 'splitLR', label: '左右に分ける' },
      { v: 'lanes', label: '2段の帯' },
    ],
  },
  {
    k: 'glPos',
    type: 'select',
    label: '場所',
    def: 'bottom',
    options: [
      { v: 'top', label: '上' },
      { v: 'bottom', label: '下' },
    ],
  },
  { k: 'glMax', type: 'number', label: '件数', min: 1, max: 20, def: 8 },
  { k: 'glWidth', type: 'range', label: '幅', min: 20, max: 100, def: 80, unit: '%' },
  { k: 'glOpacity', type: 'range', label: '濃さ', min: 0, max: 100, def: 70, unit: '%' },
  { k: 'glColor', type: 'color', label: '文字色', def: '#ffffff' },
  ...(FontCore
    ? [{ k: 'glFont', type: 'select', label: '文字の形', def: 'sans-serif', options: FontCore.fonts ?? [] }]
    : []),
];

const toItems: NonNullable<GiftListScript['toItems']> = ({ rules, effects }) =>
  rules.flatMap((rule: GameRule) => {
    const effect = effects.find(({ k }) => k === rule.effect);
    // A gift's name goes first; likes and follows have a fixed word instead. A rule with any other
    // trigger and no gift name gives no item.
    const gift = rule.trigger?.giftName || { like: 'いいね', follow: 'フォロー' }[rule.trigger?.type ?? ''];
    // The rule's own label goes before that of its effect.
    return gift ? [{ gift, text: `${effect?.emoji ?? ''} ${rule.label || effect?.label || ''}` }] : [];
  });

function draw(list: HTMLElement, { rules, effects, settings }: GiftListInput) {
  // Only null and undefined fall back to the default; a false, a 0 or an empty string is kept as
  // set.
  const settingValue = (key: string) => settings[key] ?? SETTINGS.find(({ k }) => k === key)?.def;
  // The switch may arrive as text, and 'false' and '0' would otherwise count as on.
  const isShown = ![false, 'false', 0, '0'].includes(settingValue('glOn') as string);
  // The side not chosen is reset to `auto`. After a move from bottom to top the old 24px would
  // otherwise remain and tie the list to both edges.
  Object.assign(list.style, {
    position: 'absolute',
    left: '50%',
    translate: '-50%',
    [settingValue('glPos') === 'top' ? 'top' : 'bottom']: '24px',
    [settingValue('glPos') === 'top' ? 'bottom' : 'top']: 'auto',
    boxSizing: 'border-box',
    width: `${settingValue('glWidth')}%`,
    padding: '16px',
    borderRadius: '16px',
    display: isShown ? 'grid' : 'none',
    gridTemplateColumns: COLUMNS[String(settingValue('glMode'))] ?? '1fr',
    gap: '8px 16px',
    font: `600 20px/1.4 ${settingValue('glFont') ?? 'sans-serif'}`,
    color: String(settingValue('glColor')),
    background: `rgb(11 12 15 / ${settingValue('glOpacity')}%)`,
  });
  const items = toItems({ rules, effects }) as readonly { gift: string; text: string }[];
  // The old rows are replaced, so repeated updates do not pile up. `glMax` cuts after the rules
  // without an item are gone: with 8, the first eight items show.
  list.replaceChildren(
    ...items.slice(0, Number(settingValue('glMax'))).map(({ gift, text }) => {
      const row = document.createElement('div');
      row.textContent = `${gift} → ${text}`;
      return row;
    }),
  );
}

const script: GiftListScript = {
  SETTINGS,
  toItems,
  // Each call appends another list to the stage, so later changes go through `update` with the
  // handle returned here.
  mount(stage, input) {
    const list = document.createElement('div');
    stage.append(list);
    draw(list, input);
    return { el: list };
  },
  update: ({ el }, input) => draw(el as HTMLElement, input),
};
// The game reads `GiftList` from `window` once while it loads, so this has to run before it.
Object.assign(window, { GiftList: script });
