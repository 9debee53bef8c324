import { cutText, textOf } from '../text.ts';
import { asList, asRecord, isRecord, numberOr } from '../values.ts';

/** What the member site needs of TikTok's weekly gift gallery, and no more: the events hold far more than that. */

const MOST_GIFTS = 200;
const MOST_SPONSORS = 4;

/** From a "giftPanelUpdate" event: how far each gift of the week is, by gift id. */
export function galleryPanelJson(event: unknown) {
  const { progress, period, endTimeInMs } = asRecord(asRecord(event).galleryData);
  if (!isRecord(progress)) return undefined;
  const giftIds = Object.keys(progress).filter((key) => /^\d+$/.test(key));
  if (giftIds.length === 0) return undefined;
  const progressOf = (giftId: string) => {
    const { goalCount, currentSponsorId } = asRecord(progress[giftId]);
    return { goalCount: numberOr(goalCount, 0), currentSponsorId: textOf(currentSponsorId ?? '') };
  };
  return {
    period: cutText(textOf(period ?? ''), 16),
    endTimeInMs: numberOr(endTimeInMs, 0),
    progress: Object.fromEntries(giftIds.slice(0, MOST_GIFTS).map((giftId) => [giftId, progressOf(giftId)])),
  };
}

/** From a gift event: the gallery's marks, when it has any. */
export function giftSponsorshipJson(event: unknown) {
  const marks = asList(asRecord(event).sponsorshipInfo).slice(0, MOST_SPONSORS);
  if (marks.length === 0) return undefined;
  return marks.map((mark) => {
    const { giftId, sponsorId, lightGiftUp, giftGalleryDetailPageSchemeUrl: page } = asRecord(mark);
    return {
      giftId: textOf(giftId ?? ''),
      sponsorId: textOf(sponsorId ?? ''),
      lightGiftUp: lightGiftUp === true,
      giftGalleryDetailPageSchemeUrl: typeof page === 'string' ? cutText(page, 400) : '',
    };
  });
}
