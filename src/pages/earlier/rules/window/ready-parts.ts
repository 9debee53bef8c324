import { computed } from '@preact/signals';
import type { GameCategory } from '../../../../rules/editor/games.ts';
import { type OfferedShelf, type PartSource, partsFrom } from '../../../editor/rules/ready-parts/gallery.ts';
import { tplPublicOnly } from '../../../editor/sets/games/templates/template-windows.ts';
import { resolveCategoryContext } from '../../page/category-context.ts';
import { currentSet } from '../../page/streamer-data.ts';
import { READY_SETS } from '../../ready-made/templates.ts';

const { categories, templates, state, read } = READY_SETS.kinds;

/** All ways to play the set's game. Where nobody knows its game, all that have a ready-made set. */
const shelves = computed((): readonly OfferedShelf[] => {
  // Without the templates, every way to play would seem to have none.
  if (state.value.is !== 'there' && templates.value.length === 0) return [];
  const { value: set } = currentSet;
  const context = set && resolveCategoryContext(set, categories.value);
  const offered = tplPublicOnly(templates.value);
  const shelfOf = (category: GameCategory) => ({
    category,
    template: offered.find((template) => template.category?.id === category.id) ?? null,
    nothing: 'この種別のテンプレートがありません',
    group: categories.value.find(({ id }) => id === category.parent_id)?.name ?? '',
    isFirst: context ? category === context.kind : category.name === set?.categoryName,
  });
  if (context) return context.kinds.map(shelfOf);
  const kinds = categories.value.filter(({ parent_id }) => parent_id != null);
  return kinds.map(shelfOf).filter(({ template }) => template);
});

export const READY_PARTS: PartSource = { shelves, state, read, parts: partsFrom('/api') };
