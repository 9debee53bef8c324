import {
  openPosterWall,
  openSubcategoryModal,
  openTemplateModal,
  openTemplateModalAll,
  openTemplateModalByCategory,
} from './games/index.ts';

/** Everything that this page has on its window. No button opens these: they are called by name, from outside. */
export function nameForOthers(): void {
  Object.assign(window, {
    openPosterWall,
    openSubcategoryModal,
    openTemplateModal,
    openTemplateModalAll,
    openTemplateModalByCategory,
  });
}
