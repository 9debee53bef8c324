import { computed, type ReadonlySignal } from '@preact/signals';
import type { CardValues } from '../../../../../rules/overlay/card-definition.ts';
import { asList, asRecord } from '../../../../../rules/values.ts';
import { tts } from '../../../live/speech/index.ts';
import { findGift, knownGifts } from '../../../rules/gifts/index.ts';
import { type OverlayCard, settingOf } from './card.ts';

const made = new Map<string, ReadonlySignal<object | null>>();

/** What the card's preview is told: the settings as the streamer sees them, with what the overlay gets elsewhere. */
export function previewNews(card: OverlayCard): ReadonlySignal<object | null> {
  const { id } = card.kind;
  const news =
    made.get(id) ??
    computed(() => {
      const values = card.values.value;
      // Until then the preview shows what it has read itself.
      if (!card.isRead.value || Object.keys(values).length === 0) return null;
      // What was taken back to the beginning has no value, and the preview would keep an empty one.
      const settings = Object.fromEntries(Object.keys(values).map((key) => [key, settingOf(card, key)]));
      return { type: 'qvr-nov-settings', id, settings: { ...settings, ...extras(id, settings) } };
    });
  made.set(id, news);
  return news;
}

/** It is never stored with the card. */
function extras(kind: string, values: CardValues): CardValues {
  const pictureOf = (giftName: unknown) => findGift(knownGifts.value, { giftName })?.img ?? '';
  const triggers = kind === 'roulette-wheel' ? asList(asRecord(values.wheel).trig) : [];
  const gifts = triggers.flatMap((trigger) => asList(asRecord(trigger).gifts)).map(String);
  return {
    ...(kind === 'comment-flow' && tts.value.value && { ngWords: tts.value.value.ngWords }),
    ...(values.gift ? { giftImg: pictureOf(values.gift) } : {}),
    ...(gifts.length > 0 && {
      trigImgs: Object.fromEntries(gifts.flatMap((name) => (pictureOf(name) ? [[name, pictureOf(name)]] : []))),
    }),
  };
}
