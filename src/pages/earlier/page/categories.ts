import type { GameCategory } from '../../../rules/editor/games.ts';
import { shaped } from '../../../rules/shape.ts';
import { ask } from '../../editor/saving/request.ts';
import { createStore } from '../../editor/saving/store.ts';
import { CATEGORIES } from '../../editor/sets/games/shapes.ts';
import { type OfCategory, resolveCategoryContext } from './category-context.ts';

/** The member site's games, and the ways to play each. Read once, at the page's start. */
export const gameCategories = createStore<readonly GameCategory[]>(async () => {
  const answer = await ask('GET', '/api/categories?mode=game');
  return answer.ok ? { ...answer, data: shaped(CATEGORIES, answer.data) } : answer;
});

/** The game that a set was made for. Until the games are known, the way to play it. */
export function gameNameOf(set: OfCategory): string | null {
  return resolveCategoryContext(set, gameCategories.value.value ?? [])?.game?.name || set.categoryName;
}
