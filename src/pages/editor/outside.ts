import { myScreenKinds } from './overlay/my-screen/index.ts';
import { previewHost } from './overlay/overlay-cards/index.ts';
import {
  openPosterWall,
  openSubcategoryModal,
  openTemplateModal,
  openTemplateModalAll,
  openTemplateModalByCategory,
} from './sets/games/index.ts';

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
