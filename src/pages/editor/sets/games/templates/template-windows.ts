import { signal } from '@preact/signals';
import type { GameCategory, SetTemplate } from '../../../../../rules/editor/games.ts';

/** Two more ways to ready-made sets. No button leads here: the windows are opened by name. */

export type TemplateWindow =
  /** Null: of every game. */
  | { is: 'templates'; category: number | null }
  /** The ways to play one game. */
  | { is: 'kinds'; game: number }
  | { is: 'posters' };

/** A new record for each opening. */
export const templateWindow = signal<TemplateWindow | null>(null);
let category: number | null = null;

/** With the game that was last chosen. */
export function openTemplateModal(): void {
  templateWindow.value = { is: 'templates', category };
}

export function openTemplateModalAll(): void {
  category = null;
  openTemplateModal();
}

export function openTemplateModalByCategory(categoryId: number): void {
  category = categoryId;
  openTemplateModal();
}

export function openSubcategoryModal(parentId: number): void {
  templateWindow.value = { is: 'kinds', game: parentId };
}

export function openPosterWall(): void {
  templateWindow.value = { is: 'posters' };
}

export function closeTemplateModal(): void {
  templateWindow.value = null;
}

/** What can be chosen at the start of the window. */
export interface TemplateRow {
  id: number;
  name: string;
  picture: string | null | undefined;
  template: SetTemplate | undefined;
}

export function templateRows(templates: readonly SetTemplate[], category: number | null): TemplateRow[] {
  return templates
    .filter((template) => category === null || template.category?.id === category)
    .map((template) => ({ id: template.id, name: template.name, picture: template.thumbnail_url, template }));
}

export function kindRows(
  templates: readonly SetTemplate[],
  categories: readonly GameCategory[],
  game: number,
): TemplateRow[] {
  return categories
    .filter(({ parent_id }) => Number(parent_id) === game)
    .map(({ id, name, icon_url }) => ({
      id,
      name,
      picture: icon_url,
      template: templates.find(({ category }) => category?.id === id),
    }));
}

/** Those that aren't published yet are for the game list alone. */
export function tplPublicOnly(templates: readonly SetTemplate[]): SetTemplate[] {
  return templates.filter(({ preview }) => !preview);
}
