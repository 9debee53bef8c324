import type { TriggerSettings } from '../records.ts';
import { textOf } from '../text.ts';
import { isKeyOf, numberOr } from '../values.ts';
import type { TriggerData } from './trigger-data.ts';

/**
 * Which rules does an event set off? The same answer is given on the member site, so nothing here may depend on more
 * than the rule and the event.
 *
 * Every event meets every rule of the set, and gifts and likes come in floods: what the event says is read once, and a
 * rule's own values are compared as they are stored.
 */

/** In the order in which the editor offers them. "custom" rules run by hand only. */
export const TRIGGER_TYPES = ['gift', 'subscribe', 'like', 'follow', 'chat', 'custom'] as const;
export type TriggerType = (typeof TRIGGER_TYPES)[number];

/** Whose money a coin rule counts. */
export const COIN_SOURCES = ['tiktok', 'bits', 'superchat'] as const;
export type CoinSource = (typeof COIN_SOURCES)[number];
export type CoinsBySource = Record<CoinSource, number>;

/** What the YouTube readers call a paid message and a paid sticker. */
export const SUPERCHAT_NAMES: readonly string[] = ['スーパーチャット', 'スーパーステッカー'];

/** How often one viewer's follows count: once per stream, each time, or once ever. */
export const FOLLOW_REPEATS = ['stream', 'every', 'forever'] as const;
export type FollowRepeat = (typeof FOLLOW_REPEATS)[number];

/** What matching reads of an action, and of anything else that is to fire like one. */
export type Rule = Readonly<{ id: number; triggerType: string; triggerData?: TriggerSettings | null }>;

export function matchesTrigger(rule: Rule | null | undefined, triggerType: string, data?: TriggerData | null): boolean {
  return rule ? ruleMatcher(triggerType, data)(rule) : false;
}

/** The rules that fire, in the given order. For many rules this is faster than `matchesTrigger` on each. */
export function matchActions<R extends Rule>(rules: readonly R[], triggerType: string, data?: TriggerData | null): R[] {
  return Array.isArray(rules) ? rules.filter(ruleMatcher(triggerType, data)) : [];
}

/** The test for one event, to be asked for each rule. */
export function ruleMatcher(triggerType: string, data?: TriggerData | null): (rule: Rule | null) => boolean {
  // Old records hold retired types.
  if (!isKeyOf(CONDITIONS, triggerType)) return () => false;
  const fires = CONDITIONS[triggerType](data ?? {});
  return (rule) => rule?.triggerType === triggerType && fires(rule.triggerData ?? {}, rule.id);
}

type Condition = (settings: TriggerSettings, ruleId: number) => boolean;

/** What an event asks of the rules for each trigger type. */
const CONDITIONS: Readonly<Record<TriggerType, (event: TriggerData) => Condition>> = {
  gift: giftCondition,
  like:
    (event) =>
    ({ mode, count }) => {
      if (mode === 'per_user') return passesMultiple(event.likePrevUser, event.likeCurUser, count);
      return mode === 'total' && passesMultiple(event.likePrevTotal, event.likeCurTotal, count);
    },
  follow: (event) => (settings) => followFires(settings, event),
  subscribe:
    (event) =>
    ({ mode, count }) => {
      if (mode !== 'total') return numberOr(event.subCount, 0) >= 1;
      return event.subCurTotal != null && passesMultiple(event.subPrevTotal, event.subCurTotal, count);
    },
  chat:
    ({ comment = '' }) =>
    ({ mode, keyword }) =>
      mode === 'all' || (mode === 'keyword' && comment.includes(textOf(keyword ?? ''))),
  custom: () => () => true,
};

function giftCondition(event: TriggerData): Condition {
  const coinFire = event.__coinFireActionId;
  if (coinFire != null) return (_settings, ruleId) => ruleId === coinFire;

  const price = numberOr(event.diamondCount, 0);
  const source = coinSourceOfEvent(event);
  const name = normalizeGiftName(event.giftName);
  // NaN equals nothing: a gift with a text id fires no rule that names its gift by id.
  const id = event.giftId == null ? null : numberOr(event.giftId, Number.NaN);
  const isThisGift = (ruleGiftId: unknown) => numberOr(ruleGiftId, Number.NaN) === id;

  return (settings) => {
    if (settings.giftMode === 'coin') {
      return (
        !event.fromRoulette &&
        // A rule on the stream's total fires through `__coinFireActionId` only.
        (settings.coinMode ?? 'unit_range') === 'unit_range' &&
        source === countedSource(settings.coinSource) &&
        price >= boundOr(settings.min, Number.NEGATIVE_INFINITY) &&
        price <= boundOr(settings.max, Number.POSITIVE_INFINITY)
      );
    }
    const { giftIds, giftId } = settings;
    if (id !== null) {
      // Never by name where both sides have an id: two gifts can share a name.
      if (Array.isArray(giftIds) && giftIds.length > 0) return giftIds.some(isThisGift);
      if (giftId != null && giftId !== '') return isThisGift(giftId);
    }
    return name !== '' && normalizeGiftName(settings.giftName) === name;
  };
}

function boundOr(value: unknown, open: number): number {
  return value === '' ? open : numberOr(value, open);
}

function followFires(settings: TriggerSettings, event: TriggerData): boolean {
  const repeat = followRepeatOf(settings);
  if (repeat === 'stream' && event.followSeenStream) return false;
  if (repeat === 'forever' && event.followSeenEver) return false;

  const newFollowers = { stream: event.followNewStream, forever: event.followNewEver, every: null }[repeat];
  if (newFollowers != null) return passesMultiple(Math.max(0, newFollowers - 1), newFollowers, settings.count);
  if (event.followCurTotal != null) return passesMultiple(event.followPrevTotal, event.followCurTotal, settings.count);
  return (event.followCount || 1) >= stepOf(settings.count);
}

function stepOf(count: unknown): number {
  return Math.max(1, numberOr(count, 1));
}

/** Whether a counter has gone past a multiple of the rule's count. Several at once are one yes. */
function passesMultiple(before: unknown, after: unknown, count: unknown): boolean {
  const step = stepOf(count);
  return Math.floor(numberOr(after, 0) / step) > Math.floor(numberOr(before, 0) / step);
}

/** The trigger type that answers a kind of event. */
export function triggerTypeOf(kind: string | null | undefined): string {
  return kind === 'comment' ? 'chat' : (kind ?? '');
}

const STRAY_SPACE = /^\s|\s$|\s\s|[^\S ]/;

/**
 * The form in which gift names are compared: catalogues have stray spaces and line breaks in them. Letter case stays,
 * for "Rose" and "rose" are two gifts.
 */
export function normalizeGiftName(name: unknown): string {
  if (typeof name !== 'string') return '';
  // Nearly every name is tidy, and every gift asks for the names of all rules.
  return STRAY_SPACE.test(name) ? name.replace(/\s+/g, ' ').trim() : name;
}

/** The name to show for a gift that has one per region. */
export function pickGiftName(names: Readonly<Record<string, unknown>> | null | undefined, region?: string): string {
  if (!names) return '';
  for (const code of [region ?? '', 'JP', 'US', 'GB', ...Object.keys(names)]) {
    const name = Object.hasOwn(names, code) ? names[code] : null;
    if (typeof name === 'string' && name !== '') return normalizeGiftName(name);
  }
  return '';
}

export function isSuperchatName(giftName: unknown): boolean {
  return SUPERCHAT_NAMES.includes(normalizeGiftName(giftName));
}

type GiftOrigin = Readonly<{ platform?: string | undefined; giftName?: string | undefined }>;

/** Null for a Kick gift and a YouTube gift with a fixed price: they count in the total of all platforms only. */
export function coinSourceOfEvent(event: GiftOrigin): CoinSource | null {
  // Events from paths that name no platform are TikTok's.
  const platform = event.platform || 'tiktok';
  if (platform === 'tiktok') return 'tiktok';
  if (platform === 'twitch') return 'bits';
  return platform === 'youtube' && isSuperchatName(event.giftName) ? 'superchat' : null;
}

export function coinSourceMatches(source: unknown, event: GiftOrigin): boolean {
  return coinSourceOfEvent(event) === countedSource(source);
}

function countedSource(source: unknown): CoinSource {
  return source === 'bits' || source === 'superchat' ? source : 'tiktok';
}

export function emptyCoinsBySource(): CoinsBySource {
  return { tiktok: 0, bits: 0, superchat: 0 };
}

export function followRepeatOf(settings: TriggerSettings | null | undefined): FollowRepeat {
  const repeat = settings?.followRepeat;
  return repeat === 'every' || repeat === 'forever' ? repeat : 'stream';
}

/**
 * Tells one viewer's follows from another's. The platform's own id comes first, for a viewer can change the handle.
 * Empty: the viewer can't be told apart.
 */
export function followerKey(
  platform: string | null | undefined,
  viewer: Readonly<{ id?: unknown; userId?: unknown; handle?: unknown; uniqueId?: unknown }>,
): string {
  const id = textOf(viewer.id || viewer.userId || viewer.handle || viewer.uniqueId || '')
    .trim()
    .toLowerCase();
  return id && `${(platform || 'tiktok').toLowerCase()}:${id}`;
}
