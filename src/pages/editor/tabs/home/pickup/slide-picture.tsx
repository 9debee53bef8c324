import { sitePicture } from '../../../frame/site-page.ts';
import { Icon, Picture } from '../../../ui/index.ts';
import type { Slide } from './pickup.ts';

export function SlidePicture({ picture }: Pick<Slide, 'picture'>) {
  return (
    <Picture address={'path' in picture ? sitePicture(picture.path) : picture.address}>
      <span class="slide-empty">
        <Icon name="image" />
      </span>
    </Picture>
  );
}
