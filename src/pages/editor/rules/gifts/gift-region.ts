import { computed, signal } from '@preact/signals';
import { boot } from '../../boot.ts';
import { remember, remembered } from '../../saving/browser-storage.ts';

const STORED = 'giftRegion';

const chosen = signal(remembered(STORED));

/** Whose gifts are offered, as two capital letters, or "All". */
export const giftRegion = computed(() => {
  const { STUDIO_GIFT_REGION: own } = boot;
  return chosen.value || (/^[A-Z]{2}$/.test(own) ? own : 'JP');
});

/** As long as the page lives. */
export function showGiftRegion(region: string): void {
  chosen.value = region;
}

export function setGiftRegion(region: string): void {
  showGiftRegion(region);
  remember(STORED, region);
}
