import type { PickerGift } from '../../../../rules/editor/rules.ts';
import { type CoinSource, followRepeatOf, type TriggerType } from '../../../../rules/matching/trigger-match.ts';
import type { Trigger, TriggerSettings } from '../../../../rules/records.ts';
import { textOf } from '../../../../rules/text.ts';
import { isKeyOf, numberOr } from '../../../../rules/values.ts';
import { plainWhole } from '../../ui/index.ts';
import { coinSourceOf } from './coin-sources.ts';

/**
 * A trigger while the streamer works on it: what all fields of the form show, as text. The form only replaces values.
 * What was not touched is read back exactly as it was stored, whatever that is.
 */
export type TriggerDraft = Readonly<{
  /** As it was opened. */
  stored: Trigger;
  /** The tab. A kind that this page doesn't know has none, and stays until one is pressed. */
  type: string;

  /** One gift, or an amount of this money. */
  giftMode: 'specific' | CoinSource;
  /** Chosen since. Until then it is the stored gift. */
  picked: PickerGift | null;
  coinMode: 'unit_range' | 'exact' | 'cumulative' | 'cumulative_all';
  min: string;
  max: string;
  exact: string;
  threshold: string;
  coinRepeat: 'step' | 'once';

  /** Of these, an unknown one stays until another is chosen. */
  likeMode: string;
  subMode: string;
  chatMode: string;
  likeCount: string;
  followCount: string;
  subCount: string;
  followRepeat: string;
  keyword: string;
}>;

export interface TriggerFormProps {
  draft: TriggerDraft;
  onChange(fields: Partial<TriggerDraft>): unknown;
  /** It was to be saved, and an amount is missing. */
  isRefused?: boolean;
  /** For a page that knows less of triggers, and more of gifts. What a rule has already is always offered. */
  offered?: OfferedTriggers | undefined;
}

export interface OfferedTriggers {
  kinds: readonly TriggerType[];
  /** Without any, a rule answers a gift and no amount. */
  coinModes: readonly TriggerDraft['coinMode'][];
  /** Where a gift's name can be typed, too. `chosen`: the last one from the window. Null: it is the stored one. */
  giftNamed?(typed: string, stored: Trigger, chosen: PickerGift | null): PickerGift | null;
}

export function openTrigger(stored: Trigger): TriggerDraft {
  const { type, data } = stored;
  const { min, max, count, mode } = data;
  const isCoin = data.giftMode === 'coin';
  const isExact = isCoin && isPresent(min) && isPresent(max) && Number(min) === Number(max);
  const modeIn = (own: TriggerType, [usual, other]: [string, string]) =>
    type === own || mode === other ? text(mode, usual) : usual;
  return {
    stored,
    type,
    giftMode: isCoin ? coinSourceOf(data) : 'specific',
    picked: null,
    coinMode: coinModeOf(data, isExact),
    min: text(min),
    max: text(max),
    exact: isExact ? text(min) : '',
    threshold: text(data.threshold, '10000'),
    coinRepeat: data.repeat === 'once' ? 'once' : 'step',
    likeMode: modeIn('like', ['per_user', 'total']),
    likeCount: text(count, '50'),
    followCount: text(count, '1'),
    followRepeat: followRepeatOf(data),
    subMode: type === 'subscribe' ? text(mode, 'each') : 'each',
    subCount: text(count, '5'),
    chatMode: modeIn('chat', ['all', 'keyword']),
    keyword: text(data.keyword),
  };
}

function isPresent(value: unknown): boolean {
  return value !== '' && numberOr(value, null) !== null;
}

function coinModeOf({ coinMode, coinSource }: TriggerSettings, isExact: boolean): TriggerDraft['coinMode'] {
  if (coinMode === 'cumulative') return coinSource ? 'cumulative' : 'cumulative_all';
  return isExact ? 'exact' : 'unit_range';
}

/** Null when the exact amount is missing: without it the rule would answer every gift. */
export function readTrigger(draft: TriggerDraft): Trigger | null {
  const { stored, type } = draft;
  if (!isKeyOf(FORMS, type)) return stored;
  const data = FORMS[type](draft);
  if (!data) return null;
  if (type !== stored.type) return { type, data };
  if (isSame(data, FORMS[type](openTrigger(stored)))) return stored;
  return { type, data: { ...unknownOf(draft), ...data } };
}

/** The same trigger for another gift. */
export function withGift(stored: Trigger, gift: PickerGift): Trigger {
  return readTrigger({ ...openTrigger(stored), giftMode: 'specific', picked: gift }) ?? stored;
}

/** What the fields of each kind say. */
const FORMS: Readonly<Record<TriggerType, (draft: TriggerDraft) => TriggerSettings | null>> = {
  gift: (draft) => (draft.giftMode === 'specific' ? giftData(draft) : coinData(draft, draft.giftMode)),
  like: ({ likeMode, likeCount }) => ({ mode: likeMode, count: numberIn(likeCount) ?? 50 }),
  follow: ({ followCount, followRepeat }) => ({ count: numberIn(followCount) ?? 1, followRepeat }),
  subscribe: ({ subMode, subCount }) => ({
    mode: subMode,
    ...(subMode !== 'each' && { count: numberIn(subCount) ?? 5 }),
  }),
  chat: ({ chatMode, keyword }) => ({ mode: chatMode, keyword: keyword.trim() }),
  custom: () => ({}),
};

/** The ids decide which gift it is, so they change only with a new choice, and then altogether. */
function giftData({ picked, stored }: TriggerDraft): TriggerSettings {
  if (picked) return giftIdentity(picked);
  const { giftName, giftId, giftIds } = stored.data;
  return {
    giftName: text(giftName),
    ...(giftId !== undefined && { giftId }),
    ...(giftIds !== undefined && { giftIds }),
  };
}

function giftIdentity({ name, id, giftIds = [] }: PickerGift): TriggerSettings {
  return {
    giftName: name.trim(),
    ...(id != null && { giftId: id }),
    ...(giftIds.length > 1 && { giftIds }),
  };
}

function coinData(draft: TriggerDraft, coinSource: CoinSource): TriggerSettings | null {
  const { coinMode, coinRepeat: repeat } = draft;
  if (coinMode === 'cumulative' || coinMode === 'cumulative_all') {
    const threshold = numberIn(draft.threshold) ?? 10_000;
    const total = { giftMode: 'coin', coinMode: 'cumulative', threshold, repeat };
    return coinMode === 'cumulative' ? { ...total, coinSource } : total;
  }
  const isExact = coinMode === 'exact';
  const min = numberIn(isExact ? draft.exact : draft.min);
  const max = numberIn(isExact ? draft.exact : draft.max);
  if (isExact && min === null) return null;
  return {
    giftMode: 'coin',
    coinSource,
    coinMode: 'unit_range',
    ...(min !== null && { min }),
    ...(max !== null && { max }),
  };
}

const KNOWN = new Set([
  ...['giftName', 'giftId', 'giftIds', 'giftMode', 'coinSource', 'coinMode', 'min', 'max', 'threshold', 'repeat'],
  ...['mode', 'count', 'followRepeat', 'keyword'],
]);
/** What is said of the gift itself, and wrong for another one. */
const OF_GIFT = new Set(['replacedFrom', 'giftImg', 'giftImage']);

/** What the form has no field for. */
function unknownOf({ stored, picked }: TriggerDraft): TriggerSettings {
  return Object.fromEntries(
    Object.entries(stored.data).filter(([name]) => !KNOWN.has(name) && !(picked && OF_GIFT.has(name))),
  );
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

function text(value: unknown, whenMissing = ''): string {
  return value == null ? whenMissing : textOf(value);
}

/** "12abc" reads 12. */
function numberIn(typed: string): number | null {
  return numberOr(Number.parseFloat(plainWhole(typed)), null);
}
