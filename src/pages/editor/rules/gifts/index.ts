/** The gifts that viewers can send, and the window in which one is chosen. */
export { chooseGift } from './choose-gift.ts';
export {
  knownGifts,
  loadGifts,
  swapFor,
} from './gift-list.ts';
export { GiftPicture, giftPrice } from './gift-picture.tsx';
export { findGift, type KnownGifts, lacksId } from './known-gifts.ts';
export { fillOtherGiftNames } from './other-gifts.ts';
export { TriggerPicture } from './trigger-picture.tsx';
