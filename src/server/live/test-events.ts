import type { FlatEvent } from '../../rules/live/flat-event.ts';
import { createSamplePeople } from '../../rules/overlay/sample-people.ts';
import { numberOr } from '../../rules/values.ts';
import type { Services } from '../services.ts';

/** Events of viewers who don't exist, for the streamer's test buttons. They take the road of real ones. */
export interface TestEvents {
  /** "like", "follow" or "comment"; anything else is a gift. */
  makeTestEvent(kind: string): FlatEvent;
}

/** A gift of the list from which the streamer picks. */
export type PickerGift = Readonly<{ name: string; coins: unknown }>;

/** How often a test gift has which price. The weights add up to 100. */
const TEST_GIFT_BANDS = [
  { from: 1, to: 9, weight: 40 },
  { from: 10, to: 99, weight: 25 },
  { from: 100, to: 999, weight: 20 },
  { from: 1000, to: 2999, weight: 10 },
  { from: 3000, to: Number.POSITIVE_INFINITY, weight: 5 },
];

const samples = createSamplePeople(Math.random);

/** Their handles tell them from real viewers wherever somebody counts. */
const TEST_VIEWERS = Array.from({ length: samples.count }, (_, index) => ({
  uniqueId: `test:sample${index + 1}`,
  nickname: samples.name(index),
}));

export function createTestEvents(services: Pick<Services, 'giftCatalog'>): TestEvents {
  return {
    makeTestEvent(kind) {
      const viewer = { ...drawOne(TEST_VIEWERS), profilePictureUrl: '', __qvrTest: true };
      switch (kind) {
        case 'like':
          return { ...viewer, likeCount: 1 + Math.floor(Math.random() * 30) };
        case 'follow':
          return viewer;
        case 'comment':
          return { ...viewer, comment: samples.randomComment() };
        default: {
          const gift = pickRandomGift(services.giftCatalog.catalogGiftsForPicker());
          return {
            ...viewer,
            giftType: 0,
            repeatEnd: true,
            groupId: `test:${Date.now()}`,
            repeatCount: 1,
            giftName: gift?.name ?? 'Rose',
            diamondCount: gift ? numberOr(gift.coins, 0) : 1,
          };
        }
      }
    },
  };
}

/** Cheap gifts come more often, as they do live. Undefined for an empty list. */
export function pickRandomGift(gifts: readonly PickerGift[]): PickerGift | undefined {
  const named = gifts.filter(({ name }) => name);
  const bands = TEST_GIFT_BANDS.map(({ from, to, weight }) => ({
    weight,
    gifts: named.filter(({ coins }) => numberOr(coins, 0) >= from && numberOr(coins, 0) <= to),
  })).filter((band) => band.gifts.length > 0);

  let rest = Math.random() * bands.reduce((sum, { weight }) => sum + weight, 0);
  const drawn = bands.find(({ weight }) => {
    rest -= weight;
    return rest <= 0;
  });
  return drawOne((drawn ?? bands.at(-1))?.gifts ?? named);
}

function drawOne<Choice>(choices: readonly Choice[]): Choice | undefined {
  return choices[Math.floor(Math.random() * choices.length)];
}
