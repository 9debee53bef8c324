import { previewAddress } from '../../frame/place.ts';
import { overlayToken } from '../../frame/stream-address.tsx';
import { Icon, Picture } from '../../ui/index.ts';
import { itemName } from './item-name.ts';
import { type FrameItem, type FrameShape, isButton, overlayQuery } from './layout.ts';
import { shelfEntry } from './shelf/index.ts';

export interface CentrePicture {
  /** Empty for none. */
  address: string;
  /** It is seen whole, in the middle of its box, and isn't cut to fill it. */
  isWhole?: boolean;
}

interface ItemPictureProps {
  item: FrameItem;
  shape: FrameShape;
  centre: CentrePicture;
  /** An overlay's page isn't loaded meanwhile. */
  isResting: boolean;
  /** The picture at the centre is there. `ratio`: its width by its height. */
  onLoad(ratio: number): void;
}

/** An item as it looks on the phone's picture. */
export function ItemPicture({ item, shape, centre, isResting, onLoad }: ItemPictureProps) {
  if (item.id === 'game') {
    return (
      <div
        class={`stage-centre ${centre.isWhole ? 'stage-whole' : ''}`}
        onLoadCapture={({ target }) => {
          const { naturalWidth, naturalHeight } = target as HTMLImageElement;
          onLoad(naturalWidth / naturalHeight);
        }}
      >
        <Picture address={centre.address}>
          <Icon name={shape.isGame ? 'game' : 'image'} />
        </Picture>
      </div>
    );
  }
  if (item.id === 'stick') return <span class="stage-knob" />;
  if (isButton(item)) return <b>{itemName(item, shape)}</b>;
  const query = overlayQuery(item);
  if (!query || !overlayToken()) return <MissingPicture item={item} shape={shape} />;
  // A new element in place of a new address, which would be a step in the phone's "back".
  if (isResting) return null;
  return <iframe title="プレビュー" tabIndex={-1} inert src={previewAddress(`${query}&preview=1`)} />;
}

function MissingPicture({ item, shape }: Pick<ItemPictureProps, 'item' | 'shape'>) {
  const { icon } = shelfEntry(item.id) ?? {};
  return (
    <div class="stage-missing">
      <strong>
        {icon && <Icon name={icon} />}
        {itemName(item, shape)}
      </strong>
      <i />
      <i />
      <i />
    </div>
  );
}
