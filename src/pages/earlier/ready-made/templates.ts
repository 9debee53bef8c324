import { computed, signal } from '@preact/signals';
import type { SetTemplate } from '../../../rules/editor/games.ts';
import { shaped } from '../../../rules/shape.ts';
import { onServerEvent } from '../../editor/frame/server-events.ts';
import { ask, failureText, reasonOf } from '../../editor/saving/request.ts';
import { createStore, type Store } from '../../editor/saving/store.ts';
import type { ReadySets } from '../../editor/sets/games/catalogue.ts';
import { TEMPLATES } from '../../editor/sets/games/shapes.ts';
import {
  closeTemplateModal,
  openSubcategoryModal,
  openTemplateModalByCategory,
} from '../../editor/sets/games/templates/template-windows.ts';
import { gameCategories } from '../page/categories.ts';
import { goToNewSet } from '../page/streamer-data.ts';

/** The member site's ready-made sets, and the way from one of them to a set of the streamer's. */

const published = createStore<readonly SetTemplate[]>(async () => {
  const answer = await ask('GET', '/api/templates');
  return answer.ok ? { ...answer, data: shaped(TEMPLATES, answer.data) } : { ...answer, message: reasonOf(answer, '') };
});

const templates = computed(() => published.value.value ?? []);
const categories = computed(() =>
  (gameCategories.value.value ?? []).map((category) => ({
    ...category,
    icon_url: category.icon_url ? `/api/categories/${category.id}/icon` : null,
  })),
);

/** `needed`: what a window can't do without. It is read anew with each opening. */
function readySetsOf(...needed: Pick<Store<unknown>, 'state' | 'read'>[]): ReadySets {
  return {
    templates,
    categories,
    state: computed(() => {
      const states = needed.map(({ state }) => state.value);
      const isThere = states.every(({ is }) => is === 'there');
      return states.find(({ is }) => is === 'failed') ?? { is: isThere ? 'there' : 'reading' };
    }),
    read: () => Promise.all(needed.map(({ read }) => read())),
  };
}

export const READY_SETS = {
  templates: readySetsOf(published),
  kinds: readySetsOf(gameCategories, published),
  posters: readySetsOf(gameCategories),
};

/** A game that can be played in several ways shows these first. */
export function openTemplatesOf(game: number): void {
  if (categories.peek().some(({ parent_id }) => parent_id === game)) openSubcategoryModal(game);
  else openTemplateModalByCategory(game);
}

/** The answer comes when the world is there, which takes its time on a slow line. */
const WORLD_LIMIT_MS = 60 * 60_000;

/** How far the set is that is being made. */
export const progress = signal('');

export function followTemplates(): void {
  onServerEvent('templateProgress', ({ phase }) => {
    if (phase) progress.value = phase;
  });
}

/** Gives the reason when it can't be had. */
export async function createFromTemplate({ id }: SetTemplate): Promise<string> {
  progress.value = '準備中…';
  const answer = await ask<{ setId: number }>('POST', `/api/templates/${id}/create`, {
    body: {},
    limitMs: WORLD_LIMIT_MS,
  });
  if (!answer.ok) return reasonOf(answer, failureText(answer, '作成に失敗しました'));
  closeTemplateModal();
  goToNewSet(answer.data.setId);
  return '';
}
