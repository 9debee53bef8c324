import { amountOfText, currencyOfText, toYen } from '../../../rules/live/currency-yen.ts';
import { asList, asRecord, countOf, isRecord, numberOr } from '../../../rules/values.ts';
import type { GiftEvent, LiveEvent, Who } from '../live-reader.ts';
import type { YouTubeGiftCatalog } from './gifts/gift-catalog.ts';

type Renderer = Readonly<Record<string, unknown>>;
type Prices = Pick<YouTubeGiftCatalog, 'imageOf' | 'resolveJewels'>;

/** What a gift is called whose name can't be read. */
export const NAMELESS_GIFT = 'Gift';

/** What a viewer did, from one item of the chat. Null when it is none of our business. */
export function toCommonEvent(item: unknown, prices: Prices): LiveEvent | null {
  // An item has one field, which is named after what draws it on the page.
  const [kind, value] = Object.entries(asRecord(item))[0] ?? [];
  const renderer = asRecord(value);
  const who = viewerOf(renderer);
  switch (kind) {
    case 'liveChatTextMessageRenderer':
      return { kind: 'comment', who, text: joinedRuns(renderer.message) };
    case 'giftMessageViewModel':
      return jewelGift(renderer, who, prices);
    case 'liveChatPaidMessageRenderer':
      return paidMessage(renderer, who, {
        giftName: 'スーパーチャット',
        picture: '',
        color: numberOr(renderer.bodyBackgroundColor, numberOr(renderer.headerBackgroundColor, 0)),
      });
    case 'liveChatPaidStickerRenderer':
      return paidMessage(renderer, who, {
        giftName: 'スーパーステッカー',
        picture: firstAddress(renderer.sticker),
        color: numberOr(renderer.backgroundColor, numberOr(renderer.moneyChipBackgroundColor, 0)),
      });
    case 'liveChatMembershipItemRenderer':
      return who.nickname ? { kind: 'subscribe', who, count: 1 } : null;
    case 'liveChatSponsorshipsGiftPurchaseAnnouncementRenderer':
      return giftedMemberships(renderer, who);
    default:
      return null;
  }
}

/** The chat gives no handles, so the name stands in for it. */
export function viewerOf(renderer: Renderer): Who {
  // Who gives memberships has his name in the header, but the id on the record around it.
  const { authorName, authorExternalChannelId, authorPhoto, authorAvatar } = { ...renderer, ...giftHeader(renderer) };
  const { simpleText, content } = asRecord(authorName);
  const name = (text(simpleText) || text(content)).trim();
  const avatarUrl = firstAddress(authorPhoto ?? authorAvatar);
  return { id: text(authorExternalChannelId), handle: name, nickname: name, avatarUrl };
}

function jewelGift(renderer: Renderer, who: Who, prices: Prices): GiftEvent {
  // A viewer can be called "sent Lion for 9,999 Jewels".
  const { authorName: _, giftImageA11yLabel: label, ...said } = renderer;
  const line = parseGiftText(textsIn(said).find((one) => /^sent\s/i.test(one)) ?? '');
  const name = line.name || giftNameFromA11y(label);
  const picture = firstAddress(renderer.giftImage);
  const asset = pictureKey(picture);
  const price = line.jewels ?? prices.resolveJewels(name, asset);
  return {
    kind: 'gift',
    who,
    count: line.count,
    coins: (price ?? 0) * line.count,
    giftName: name || NAMELESS_GIFT,
    giftId: '',
    giftImg: prices.imageOf(name, asset) || picture,
    giftImgRaw: picture,
    giftDiamond: price ?? 0,
    unknownGift: price === null,
    giftAsset: asset,
  };
}

/** "sent Heart x3 for 10 Jewels": the name, how many, and the price of one. */
export function parseGiftText(line: string): { name: string; count: number; jewels: number | null } {
  const parts = /^sent\s+(.+?)(?:\s+x\s*(\d+))?(?:\s+for\s+(\d[\d,]*)\s+jewels?)?$/i.exec(line.trim());
  const [, name = '', count, jewels] = parts ?? [];
  return { name, count: countOf(count), jewels: jewels ? Number(jewels.replaceAll(',', '')) : null };
}

/** The name at the end of what a screen reader says of the picture: "Mika sent a gift, Fireworks". */
export function giftNameFromA11y(label: unknown): string {
  const names = textsIn(label).map((one) => /.*sent a gift,(.*)$/is.exec(one)?.[1]?.trim());
  return names.find(Boolean) ?? '';
}

/** What tells gifts of one name apart. */
function pictureKey(address: string): string {
  const file = /\/assets\/([^/?#]+)$/.exec(address)?.[1] ?? '';
  return file.replace(/\.(png|webp|jpe?g|gif)$/i, '').toLowerCase();
}

function paidMessage(
  { purchaseAmountText }: Renderer,
  who: Who,
  { giftName, picture, color }: { giftName: string; picture: string; color: number },
): GiftEvent {
  const amountText = text(asRecord(purchaseAmountText).simpleText);
  const currency = currencyOfText(amountText);
  const { yen, note } = toYen(amountOfText(amountText), currency, amountText);
  return {
    kind: 'gift',
    who,
    count: 1,
    coins: yen,
    giftName,
    giftId: '',
    giftImg: picture,
    giftImgRaw: picture,
    giftDiamond: yen,
    amountNote: note,
    scColorArgb: color,
    currency,
    amountText,
  };
}

const giftHeader = ({ header }: Renderer) => asRecord(asRecord(header).liveChatSponsorshipsHeaderRenderer);

function giftedMemberships(renderer: Renderer, who: Who): LiveEvent | null {
  if (!who.nickname) return null;
  const said = JSON.stringify(giftHeader(renderer).primaryText ?? renderer.primaryText ?? '');
  return { kind: 'subscribe', who, count: countOf(/\d+/.exec(said)?.[0]) };
}

/** A message as one text. Emoji are pictures there; without them a comment of nothing else would be empty. */
function joinedRuns(message: unknown): string {
  const { simpleText, runs } = asRecord(message);
  if (typeof simpleText === 'string') return simpleText;
  return asList(runs)
    .map((run) => {
      const { text: words, emoji } = asRecord(run);
      return typeof words === 'string' ? words : emojiText(asRecord(emoji));
    })
    .join('');
}

function emojiText({ shortcuts, isCustomEmoji, emojiId, image }: Renderer): string {
  const shortcut = text(asList(shortcuts)[0]);
  if (shortcut) return shortcut;
  if (isCustomEmoji === false && typeof emojiId === 'string') return emojiId;
  const label = text(asRecord(asRecord(asRecord(image).accessibility).accessibilityData).label);
  return label && `:${label}:`;
}

/** Every text at any depth, under whichever of its three names YouTube has wrapped it. */
function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  if (Array.isArray(value)) return value.filter((item) => typeof item === 'object').flatMap(textsIn);
  if (!isRecord(value)) return [];
  const own = [value.content, value.simpleText, value.text].filter((one) => typeof one === 'string');
  return [
    ...own,
    ...Object.values(value)
      .filter((inner) => typeof inner === 'object')
      .flatMap(textsIn),
  ];
}

/** The first address at any depth, in full size; empty when there is none. */
function firstAddress(value: unknown): string {
  const address = /(?:https?:)?\/\/[^"]*/.exec(JSON.stringify(value) ?? '')?.[0] ?? '';
  return address.replace(/^\/\//, 'https://').replace(/=w\d+-h\d+$/, '');
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
