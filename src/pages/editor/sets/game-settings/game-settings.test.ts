import { expect, test } from 'vitest';
import type { GameDeclaration } from '../../../../rules/editor/browser-games.ts';
import { keyName, whyNot } from './key-names.ts';
import { effectChoices, isListShown, screenOf, valuesOf, withListSettings } from './values.ts';

const declaration: GameDeclaration = {
  giftList: true,
  giftListDef: { glWidth: 60 },
  settings: [
    { k: 'speed', def: 5 },
    { k: 'glPos', def: 'left' },
    { k: 'rules', type: 'rules', def: [{ effect: 'a' }] },
    { label: 'no key' },
  ],
};
const ofList = [{ k: 'glWidth', def: 80 }, { k: 'glPos', def: 'top' }, { k: 'glMode', def: 'list' }, {}];

test('what is saved is the whole record: declared settings, the phone layout, and every look of the gift list', () => {
  const stored = {
    speed: '',
    glPos: null,
    glNew: 'kept',
    glFont: '',
    frOn: true,
    frItems: [{ id: 'game' }],
    frType: null,
    _effImgFilled: true,
    rules: 'broken',
    old: 1,
  };
  const whole = {
    speed: 5,
    glPos: 'left',
    glNew: 'kept',
    glFont: '',
    frOn: true,
    frItems: [{ id: 'game' }],
    _effImgFilled: 1,
    rules: [{ effect: 'a' }],
  };
  expect(valuesOf(stored, declaration)).toEqual(whole);
  expect(valuesOf(stored, withListSettings(declaration, ofList))).toEqual({ ...whole, glWidth: 60, glMode: 'list' });
  // A game without a gift list has no looks of it.
  expect(valuesOf({ glNew: 1 }, {})).toEqual({});
});

test('a game has its own say over the settings of its gift list', () => {
  const { settings = [] } = withListSettings(declaration, ofList);
  expect(settings.slice(4)).toEqual([
    { k: 'glWidth', def: 60, group: 'ギフト一覧の見せ方' },
    { k: 'glMode', def: 'list', group: 'ギフト一覧の見せ方' },
  ]);
  expect(withListSettings({ settings: [] }, ofList)).toEqual({ settings: [] });
});

test('the list is shown unless it was switched off, on a screen of a size that makes sense', () => {
  expect([undefined, null, '', true, 'x'].map((glOn) => isListShown({ glOn }))).toEqual(Array(5).fill(true));
  expect([false, 0, 'false', '0'].map((glOn) => isListShown({ glOn }))).toEqual(Array(4).fill(false));
  expect(screenOf({ screen: { w: 720, h: 1280 } })).toEqual({ width: 720, height: 1280 });
  expect(screenOf({ screen: { w: 0 } })).toEqual({ width: 540, height: 960 });
});

test('effects are offered by side, and none is left out', () => {
  const effects = [
    { k: 'a', label: 'A', kind: 'sabotage', emoji: '🐔' },
    { k: 'b', label: 'B', kind: 'assist' },
    { k: 'c', label: 'C' },
  ];
  const read = (groups?: GameDeclaration['groups']) =>
    effectChoices({ effects, ...(groups && { groups }) }).map(({ group, label }) => `${group}: ${label}`);
  expect(read()).toEqual(['▲ お助け: B', '▼ 妨害: 🐔 A', 'その他: C']);
  expect(read([{ k: 'sabotage', label: '敵', mark: '×' }, { k: 'x' }])).toEqual([
    '× 敵: 🐔 A',
    'その他: B',
    'その他: C',
  ]);
});

test('keys are called what stands on them', () => {
  const codes = ['KeyA', 'Digit5', 'Numpad5', 'NumpadEnter', 'F5', 'Space', 'MouseBack', 'IntlRo', 'constructor'];
  expect(codes.map(keyName)).toEqual([
    ...['A', '5', 'テンキー 5', 'テンキー Enter', 'F5', 'スペース', 'マウスの戻る', 'ろ', 'constructor'],
  ]);
  expect(whyNot({ code: 'MetaLeft', key: 'Meta' })).toBe('Windows キーは使えません');
  expect(whyNot({ code: '', key: 'a' })).toBe('このキーは使えません');
  expect(whyNot({ code: 'KeyA', key: 'a' })).toBe('');
});
