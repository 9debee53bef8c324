import type { GameCategory } from '../../../rules/editor/games.ts';
import type { ActionSet } from '../../../rules/records.ts';

export type OfCategory = Pick<ActionSet, 'categoryId' | 'categoryName'>;

export interface CategoryContext {
  /** The way to play that the set was made for. */
  kind: GameCategory;
  /** Undefined where the list lacks it. */
  game: GameCategory | undefined;
  /** All ways to play that game, in the list's order. */
  kinds: readonly GameCategory[];
}

/** Where a set belongs among the games. Two games may have a way to play of one name: then only the id tells. */
export function resolveCategoryContext(
  { categoryId, categoryName }: OfCategory,
  categories: readonly GameCategory[],
): CategoryContext | null {
  const kinds = categories.filter(({ parent_id }) => parent_id != null);
  const named = kinds.filter(({ name }) => name === categoryName);
  const kind = kinds.find(({ id }) => id === categoryId) ?? (named.length === 1 ? named[0] : undefined);
  if (!kind) return null;
  return {
    kind,
    game: categories.find(({ id }) => id === kind.parent_id),
    kinds: kinds.filter(({ parent_id }) => parent_id === kind.parent_id),
  };
}
