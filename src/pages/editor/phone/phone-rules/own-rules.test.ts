import { expect, test } from 'vitest';
import type { GameDeclaration, GameValues, StoredRule } from '../../../../rules/editor/browser-games.ts';
import type { WebGame } from '../../sets/games/index.ts';
import { withEffectPictures, withKeys } from './own-rules.ts';

const rule = (effect: string, more: Partial<StoredRule> = {}): StoredRule => ({
  trigger: { type: 'like', every: 100 },
  effect,
  ...more,
});

test('a rule without a row keeps its key while others are added, moved and changed around it', () => {
  const known = [
    { ...rule('a'), key: '1' },
    { ...rule('b'), key: '2' },
    { ...rule('b'), key: '3' },
  ];
  const keys = (...rules: StoredRule[]) => withKeys(rules, known).map(({ key }) => key);
  expect(keys(rule('b'), rule('a'), rule('b'))).toEqual(['2', '1', '3']);
  expect(keys(rule('a', { note: 'new' }), rule('b'), rule('b'))).toEqual(['1', '2', '3']);
  expect(keys(rule('c'), rule('a'))).toEqual([expect.stringContaining('new'), '1']);
});

test('rules from before a game showed pictures get those of their effects, and only once', () => {
  const game = { id: 'zibblet', path: '/zibblet/' } as WebGame;
  const declaration: GameDeclaration = {
    effects: [{ k: 'apple', label: 'りんご', icon: 'apple.png' }],
    settings: [{ k: 'rules', type: 'rules', row: [{ type: 'image', fill: 'effect' }] }],
  };
  const rules = [rule('apple'), rule('apple', { image: 'own.png' }), rule('gone')];
  const images = (stored: GameValues, said = declaration) => {
    const filled = withEffectPictures(stored, said, game);
    return filled && [...(filled.rules as StoredRule[]).map(({ image }) => image), filled._effImgFilled];
  };
  expect(images({ rules })).toEqual(['/zibblet/apple.png', 'own.png', undefined, 1]);
  expect(images({ rules, _effImgFilled: 1 })).toBeNull();
  // Other games show the gift.
  expect(images({ rules }, { ...declaration, settings: [{ k: 'rules', type: 'rules' }] })).toBeNull();
});
