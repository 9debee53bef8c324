import type { ActionSet } from '../../../rules/records.ts';
import { imagePicker } from '../../editor/rules/media/choose-image.ts';
import { imagesState, loadImages, stockImages } from '../../editor/rules/media/images.ts';
import { appAlert } from '../../editor/ui/index.ts';

/** Once, for the rules' own pictures and for the choice of one. */
export async function loadPictures(): Promise<void> {
  await loadImages('/api/images/manifest');
}

/** Gives the key of one of the shipped pictures, which a rule keeps in place of an address. Null: none was chosen. */
export async function choosePicture({ categoryName }: ActionSet): Promise<string | null> {
  await loadPictures();
  if (imagesState.peek().is !== 'reading' && !stockImages.peek()?.length) {
    await appAlert('同梱画像がありません');
    return null;
  }
  const picture = await imagePicker.choose({ game: categoryName });
  return picture?.key ?? null;
}
