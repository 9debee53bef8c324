/*
 * Takes the projects out of the boot data and ties them to the streamer's sets. The tie is the
 * name: a set belongs to the project whose name equals its categoryName, and the project's id
 * plays no part.
 */
import { computed } from '@preact/signals';
import type { RealProject, RealTrigger, RoomMachine } from '../../../../rules/editor/real-projects.ts';
import type { WebSet } from '../../../../rules/editor/sets.ts';
import { each, idOf, listOf, maybe, number, recordOf, shaped, text } from '../../../../rules/shape.ts';
import { boot } from '../../boot.ts';
import { currentSetId, isSetShown, sets } from '../../sets/my-sets/index.ts';

const TRIGGER = recordOf<RealTrigger>({
  ...each(maybe(text), 'type', 'giftName'),
  every: maybe(number),
  giftIds: maybe(listOf(idOf)),
});
const PROJECT = recordOf<RealProject>({
  ...each(text, 'id', 'name', 'desc', 'catchText', 'level', 'prepTime', 'rental', 'about'),
  devices: listOf(recordOf<RoomMachine>(each(text, 'name', 'via', 'buy', 'how'))),
  rows: listOf(recordOf<RealProject['rows'][number]>({ trigger: TRIGGER, sec: number })),
  setup: listOf(recordOf<RealProject['setup'][number]>(each(text, 't', 'd'))),
  ...each(listOf(text), 'needs', 'safety'),
});

/** Those that the site offers, in its order. */
export const realProjects: readonly RealProject[] = shaped(listOf(PROJECT), boot.STUDIO_REAL);

/**
 * Either sign is enough, so a set with another listTab still counts if its category is the name of
 * a project.
 */
export function isRealSet({ listTab, categoryName }: WebSet): boolean {
  return listTab === 'real' || realProjects.some(({ name }) => name === categoryName);
}

/**
 * Also 0 while there is no list of sets.
 */
export function ownSetsOf({ name }: RealProject): number {
  return sets.value?.filter(({ categoryName }) => categoryName === name).length ?? 0;
}

/** What the open set was made for. */
export const openProject = computed(() => {
  // No set in view, no list and no match all end as null below.
  const set = isSetShown.value && sets.value?.find(({ id }) => id === currentSetId.value);
  return (set && realProjects.find(({ name }) => name === set.categoryName)) || null;
});
