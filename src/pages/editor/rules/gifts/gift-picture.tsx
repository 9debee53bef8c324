import type { PickerGift } from '../../../../rules/editor/rules.ts';
import { withCommas } from '../../../../rules/text.ts';
import { Picture } from '../../ui/index.ts';

/** Keeps its place when there is no picture. */
export function GiftPicture({ gift: { img } }: { gift: PickerGift }) {
  return (
    <span class="gift-picture">
      <Picture address={img} />
    </span>
  );
}

export function giftPrice({ coins, unknownPrice }: PickerGift): string {
  return coins == null || unknownPrice ? '値段不明' : `${withCommas(coins)} コイン`;
}
