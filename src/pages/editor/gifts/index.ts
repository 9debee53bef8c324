/** The gifts that viewers can send, and the window in which one is chosen. */
export { chooseGift, giftPicker } from './choose-gift.ts';
export { retiredSwapCandidate } from './gift-choice.ts';
export { type GiftList, giftList, giftListState, giftTab, giftTabs, knownGifts, loadGifts } from './gift-list.ts';
export { giftRegion } from './gift-region.ts';
export { findGift, type GiftRef, giftKey, type KnownGifts } from './known-gifts.ts';
export { fillOtherGiftNames } from './other-gifts.ts';
