import { expect, test } from 'vitest';
import type { GameCategory } from '../../../rules/editor/games.ts';
import { resolveCategoryContext } from './category-context.ts';

const CATEGORIES: readonly GameCategory[] = [
  { id: 1, name: 'Blocks' },
  { id: 2, name: 'Cars' },
  { id: 11, parent_id: 1, name: 'Survival' },
  { id: 12, parent_id: 1, name: 'Race' },
  { id: 21, parent_id: 2, name: 'Race' },
  { id: 31, parent_id: 3, name: 'Lost' },
];

test.each([
  ['the id tells, whatever the name', 21, 'Survival', 'Cars', [21]],
  ['a name that only one has', null, 'Survival', 'Blocks', [11, 12]],
  ['the name, where the id is gone', 99, 'Survival', 'Blocks', [11, 12]],
  ['a game that the list lacks', 31, 'Lost', undefined, [31]],
  ['a name that two games have', null, 'Race', undefined, undefined],
  ['the name of a game itself', 1, 'Blocks', undefined, undefined],
  ['no category', null, null, undefined, undefined],
])('where a set belongs: %s', (_, categoryId, categoryName, game, kinds) => {
  const context = resolveCategoryContext({ categoryId, categoryName }, CATEGORIES);
  expect(context?.game?.name).toBe(game);
  expect(context?.kinds.map(({ id }) => id)).toEqual(kinds);
});
