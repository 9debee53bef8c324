import {
  openPosterWall,
  openSubcategoryModal,
  openTemplateModal,
  openTemplateModalAll,
  openTemplateModalByCategory,
} from './games/index.ts';
import { myScreenKinds } from './my-screen/index.ts';
import { previewHost } from './overlay-cards/index.ts';

/** Everything that this page has on its window. It is called by name, from outside. */
export function nameForOthers(): void {
  Object.assign(window, {
    openPosterWall,
    openSubcategoryModal,
    openTemplateModal,
    openTemplateModalAll,
    openTemplateModalByCategory,
    ...previewHost,
    __MYSCREEN_EXTRA_KINDS: myScreenKinds,
  });
}
