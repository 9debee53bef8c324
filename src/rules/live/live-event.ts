import { textOf } from '../text.ts';
import { asRecord, isRecord, numberOr } from '../values.ts';

/**
 * Takes plain values out of the TikTok LIVE connector's events. Their layout changes with the connector's version, and
 * this is the only place that knows it. The member site reads the same events by the same rules, so that a gift has one
 * price and one picture on both sides.
 *
 * A field that is there wins over its older names even when it is empty.
 */

export type LiveUser = { id: string; nickname: string; handle: string; avatarUrl: string };

export type LiveGift = {
  name: string;
  id: string;
  /** 1: can be sent as a streak. */
  type: unknown;
  /** The price of one. */
  diamond: number;
  img: string;
};

export type LiveCombo = { repeatCount: number; repeatEnd: boolean; groupId: string };

/** From the event's `user` record. */
export function pickUser(user: unknown): LiveUser {
  const { idStr, id, nickname, displayId } = asRecord(user);
  return {
    // The number can have lost digits, but likes and comments come with an empty text.
    id: idText(idStr) || idText(id),
    nickname: filledText(nickname),
    handle: filledText(displayId),
    avatarUrl: pickAvatarUrl(user),
  };
}

/** The connector fills ids that it didn't receive with "" or "0". */
function idText(id: unknown): string {
  const text = textOf(id ?? '');
  return text === '0' ? '' : text;
}

function filledText(value: unknown): string {
  return value ? textOf(value) : '';
}

/** The smallest picture of the viewer: it shows fastest. */
export function pickAvatarUrl(user: unknown): string {
  const { avatarThumb, avatarMedium, avatarLarge, profilePicture } = asRecord(user);
  return (
    pickImageUrl(avatarThumb) || pickImageUrl(avatarMedium) || pickImageUrl(avatarLarge) || pickImageUrl(profilePicture)
  );
}

/** The address in a picture field: a text, a list of addresses, or a record that has one of these. */
export function pickImageUrl(image: unknown): string {
  if (typeof image === 'string') return image;
  if (Array.isArray(image)) return filledText(image[0]);
  if (!isRecord(image)) return '';
  for (const urls of [image.urlList, image.url_list, image.urls, image.url]) {
    if (Array.isArray(urls) ? urls.length > 0 : typeof urls === 'string' && urls !== '') return pickImageUrl(urls);
  }
  return '';
}

export function pickGift(event: unknown): LiveGift {
  const data = asRecord(event);
  const gift = asRecord(data.gift);
  const listed = asRecord(data.extendedGiftInfo);
  return {
    name: filledText(gift.name ?? data.giftName),
    id: filledText(gift.id ?? data.giftId),
    type: gift.type ?? listed.type ?? data.giftType,
    diamond: numberOr(gift.diamondCount ?? listed.diamond_count ?? data.diamondCount, 0),
    img:
      pickImageUrl(listed.image) ||
      pickImageUrl(listed.icon) ||
      pickImageUrl(gift.image) ||
      pickImageUrl(asRecord(data.giftDetails).giftImage) ||
      filledText(data.giftPictureUrl),
  };
}

/** How far a streak of gifts is. */
export function pickCombo(event: unknown): LiveCombo {
  const { repeatCount, repeatEnd, groupId } = asRecord(event);
  return {
    repeatCount: numberOr(repeatCount, 0),
    repeatEnd: Boolean(repeatEnd),
    groupId: textOf(groupId ?? ''),
  };
}

/** The likes of this one event. The stream's total is no use, for it goes back after a reconnect. */
export function pickLikeCount(event: unknown): number {
  const { count, likeCount } = asRecord(event);
  return numberOr(count ?? likeCount, 0);
}

export function pickComment(event: unknown): string {
  const { content, comment, text } = asRecord(event);
  return filledText(content ?? comment ?? text);
}

const GIFTER_BADGE = 8;

/** The level that TikTok gives a viewer for what they gifted, 1 to 999, or 0. */
export function pickGifterLevel(user: unknown): number {
  const { badgeList } = asRecord(user);
  if (!Array.isArray(badgeList)) return 0;
  for (const entry of badgeList) {
    const badge = asRecord(entry);
    if (numberOr(badge.sceneType ?? badge.badgeSceneType, 0) !== GIFTER_BADGE) continue;
    const level = Number.parseInt(textOf(asRecord(badge.privilegeLogExtra).level), 10);
    // The same number as it is written on the badge: "Lv.23".
    const shown = textOf(asRecord(badge.combine).str ?? '').replace(/\D/g, '');
    const answer = level > 0 ? level : Number.parseInt(shown, 10);
    if (answer > 0 && answer < 1000) return answer;
  }
  return 0;
}
