import type { PickerGift } from '../../../../rules/editor/rules.ts';
import { createPicker } from '../../ui/index.ts';

export interface GiftWish {
  /** The name of the gift that stands there now. */
  chosen?: string;
  /** Two gifts may have one name. Where this is known, it says which of them. */
  chosenId?: unknown;
  /** For a trigger, which can also ask for an amount: the window says where bits and super chats are found. */
  isForTrigger?: boolean;
}

export const giftPicker = createPicker<PickerGift, GiftWish>();

/** Lets the streamer choose a gift. Null when the window is closed. */
export function chooseGift(wish: GiftWish = {}): Promise<PickerGift | null> {
  return giftPicker.choose(wish);
}
