import { computed, type ReadonlySignal } from '@preact/signals';
import type { GameCategory, SetTemplate } from '../../../../rules/editor/games.ts';
import { asList } from '../../../../rules/values.ts';
import { ask } from '../../saving/request.ts';
import { createStore, type ReadState, type Store } from '../../saving/store.ts';
import { categories, gamesState, gpLoad, templates, tplPublicOnly } from '../../sets/games/index.ts';
import { type ReadyPart, readPart } from './parts.ts';

const GROUPS = ['ゲーム', 'リアル', '組み合わせ'] as const;

/** A way to play a game that has a ready-made set, whose rules are offered one by one. */
export interface PartShelf {
  category: GameCategory;
  template: SetTemplate;
  group: (typeof GROUPS)[number];
}

export function shelvesOf(categories: readonly GameCategory[], templates: readonly SetTemplate[]): PartShelf[] {
  return categories.flatMap((category) => {
    const template = templates.find((one) => Number(one.category?.id) === Number(category.id));
    if (category.parent_id == null || !template) return [];
    const game = categories.find(({ id }) => String(id) === String(category.parent_id));
    return [{ category, template, group: groupOf(category, game) }];
  });
}

/** In the order in which they stand below each other. */
export function inGroups<Shelf extends { group: string }>(shelves: readonly Shelf[]) {
  const names = new Set([...GROUPS, ...shelves.map(({ group }) => group)]);
  return [...names]
    .map((name) => ({ name, shelves: shelves.filter(({ group }) => group === name) }))
    .filter(({ shelves }) => shelves.length > 0);
}

function groupOf({ group, name }: GameCategory, game: GameCategory | undefined): PartShelf['group'] {
  const known = GROUPS.find((one) => one === group);
  const words = `${name} ${game?.name ?? ''}`;
  if (known) return known;
  if (/組み合わせ|mix/i.test(words)) return '組み合わせ';
  return /SwitchBot|リアル|家電/i.test(words) ? 'リアル' : 'ゲーム';
}

/** The parts of the ready-made set that was asked for last. */
export function partsFrom(routes: string): Store<readonly ReadyPart[]> {
  return createStore(async (templateId) => {
    const shared = await ask('GET', `${routes}/templates/${encodeURIComponent(templateId)}/share-code`);
    if (!shared.ok) return shared;
    const { share_code: code } = shared.data;
    const parsed = await ask('POST', `${routes}/share-code/parse`, { body: { code } });
    return parsed.ok ? { ...parsed, data: asList(parsed.data.actions).map(readPart) } : parsed;
  });
}

/** Where a page has its parts from. */
export interface PartSource {
  shelves: ReadonlySignal<readonly OfferedShelf[]>;
  state: ReadonlySignal<ReadState>;
  read(): Promise<unknown>;
  parts: Store<readonly ReadyPart[]>;
}

export interface OfferedShelf {
  category: GameCategory;
  /** Null: nobody has made one. `nothing` says so. */
  template: SetTemplate | null;
  nothing?: string;
  group: string;
  /** Is shown until another is chosen. Else the first is. */
  isFirst?: boolean;
}

export const EDITOR_PARTS: PartSource = {
  shelves: computed(() => shelvesOf(categories.value, tplPublicOnly(templates.value))),
  state: gamesState,
  read: gpLoad,
  parts: partsFrom('/api/web'),
};
