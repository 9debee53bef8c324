import type { CardField, CardTest, CardValues } from '../../../../../rules/overlay/card-definition.ts';
import type { OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { ovPlats, ovTriggers } from '../../../../../rules/overlay/catalogue/sites.ts';
import type { Platform } from '../../../../../rules/platforms.ts';
import { textOf, withCommas } from '../../../../../rules/text.ts';
import { asRecord, numberOr } from '../../../../../rules/values.ts';
import { settingIn } from '../card/card.ts';

/** What a card can try out, and what was chosen for it. */

export interface TestChoice {
  m: 'gift' | 'sub' | 'both';
  /** Which of the card's tests. Null for the first, or for none of them. */
  k: number | null;
}

/** A card as its tests need it. */
export interface Tested {
  kind: OverlayKind;
  fields: readonly CardField[];
  values: CardValues;
  tests: readonly CardTest[];
}

const ANY_GIFT: CardTest = { label: 'ふつうのギフト', sub: 'ランダム' };

export function testsOf({ tests }: Tested): readonly CardTest[] {
  return tests.length > 0 ? tests : [ANY_GIFT];
}

/** Whether there are gifts to choose from, and whether subscriptions set it in motion. */
export function offersOf({ kind, tests, fields }: Tested): { gifts: boolean; subs: boolean } {
  const triggers = ovTriggers(kind.id);
  return {
    gifts: (kind.cat !== 'comment' || tests.length > 0) && triggers.includes('gift'),
    subs: triggers.includes('subscribe') || fields.some(({ k }) => /^(trigSub|subCoins|subLine|subDrop)$/.test(k)),
  };
}

/** The sites whose gifts can be sent: those that the streamer looks at, if the overlay works there. */
export function sitesFor({ kind }: Tested, chosen: readonly Platform[]): readonly Platform[] {
  const sites = chosen.filter((site) => ovPlats(kind.id).includes(site));
  return sites.length > 0 ? sites : ['tiktok'];
}

/** What was stored, as far as it still exists. */
export function choiceIn(stored: unknown, card: Tested): TestChoice {
  const { m, k } = asRecord(asRecord(stored)[card.kind.id]);
  if (m === 'sub' || m === 'both') return { m, k: null };
  return { m: 'gift', k: typeof k === 'number' && testsOf(card)[k] ? k : null };
}

/** Beside "テスト送信". The first test needs no name. */
export function choiceText({ m, k }: TestChoice, card: Tested): string {
  if (m !== 'gift') return m === 'sub' ? 'サブスク' : '両方';
  const { short, label = '' } = (k && testsOf(card)[k]) || {};
  return short ?? label;
}

/** What the gift is to cost; 0 for any. */
export function coinsOf({ coins, coinsFrom }: CardTest, { values, fields }: Tested): number {
  if (coins !== undefined) return numberOr(coins, 0);
  if (!coinsFrom) return 0;
  const stored = values[coinsFrom];
  const value = stored === '' ? fields.find(({ k }) => k === coinsFrom)?.def : settingIn(values, fields, coinsFrom);
  return Math.max(0, Math.round(numberOr(value, 0)));
}

const UNITS: Readonly<Record<Platform, string>> = {
  tiktok: 'コイン',
  youtube: 'ジュエル',
  twitch: ' Bits',
  kick: 'コイン',
};

/** Below the test's name. */
export function testNote(test: CardTest, card: Tested, site: Platform): string {
  if (test.sub) return test.sub;
  const coins = coinsOf(test, card);
  if (coins === 0 || test.kind === 'comment') return '';
  return `${withCommas(coins)}${UNITS[site]}${test.coins === undefined ? '以上' : ''}`;
}

export interface TestBody {
  kind: 'gift' | 'comment' | 'subscribe';
  target: string;
  platform?: Platform;
  wantCoins?: number;
  giftName?: string;
  giftCoins?: number;
  giftId?: unknown;
}

/** The gift that was chosen for a setting, as long as the page remembers more of it than its name. */
type ChosenGift = (setting: string) => { name: string; coins?: number | null; id?: unknown } | undefined;

export function testBody(card: Tested, site: Platform, test: CardTest | null, chosenGift: ChosenGift): TestBody {
  const { kind, fields, values } = card;
  const sent = test?.kind ?? (kind.cat === 'comment' ? 'comment' : 'gift');
  const wantCoins = test ? coinsOf(test, card) : 0;
  const field = fields.find(({ type }) => type === 'gift');
  const giftName = field ? textOf(values[field.k] || field.def || '') : '';
  const gift = field && chosenGift(field.k);
  return {
    kind: sent,
    target: kind.id,
    ...(sent === 'gift' && {
      ...(site !== 'tiktok' && { platform: site }),
      ...(wantCoins > 0 && { wantCoins }),
    }),
    ...(giftName && { giftName }),
    ...(giftName &&
      gift?.name === giftName &&
      gift.coins != null && { giftCoins: gift.coins, ...(gift.id != null && { giftId: gift.id }) }),
  };
}

/** The streamer tries a subscription on a card that ignores them. */
export function ignoresSubscriptions({ fields, values }: Tested): boolean {
  const names = ['trigSub', 'subCoins', 'subLine'];
  if (!fields.some(({ k }) => names.includes(k))) return false;
  const [trigSub, subCoins, subLine] = names.map((name) => settingIn(values, fields, name));
  return trigSub !== true && numberOr(subCoins, 0) <= 0 && subLine !== true;
}
