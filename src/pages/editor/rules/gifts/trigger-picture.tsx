import { Picture, TriggerIcon } from '../../ui/index.ts';
import { knownGifts } from './gift-list.ts';
import { findGift, type GiftRef } from './known-gifts.ts';

interface TriggerPictureProps extends GiftRef {
  /** A trigger's kind. */
  type?: string | undefined;
  /** The rule's name, for a picture that shows no gift. */
  rule?: string | undefined;
}

/** What sets a rule off, as large as the text around it: the gift itself, else the icon of its kind. */
export function TriggerPicture({ type = 'gift', giftName, giftId, rule }: TriggerPictureProps) {
  const gift = type === 'gift' && giftName ? findGift(knownGifts.value, { giftName, giftId }) : null;
  return (
    <span class="trigger-picture" title={gift?.img ? gift.name : rule} data-no-i18n>
      <Picture address={gift?.img}>
        <TriggerIcon kind={type} isPicture />
      </Picture>
    </span>
  );
}
