import type { CardField, CardValues } from '../../../../../rules/overlay/card-definition.ts';
import { asList, numberOr } from '../../../../../rules/values.ts';
import { type FieldProps, labelOf } from '../fields/field-view.ts';
import { colourAt } from './chances.ts';
import { asTyped, type DrawItem, itemsIn, normalOf } from './templates.ts';
import { type ListWords, WeightedList } from './weighted-list.tsx';

/** One list to draw from: fortunes, unless the overlay has words of its own for it. */
export function OmikujiSetting({ card, field }: FieldProps) {
  return (
    <fieldset class="field" aria-label={labelOf(field)}>
      <WeightedList
        items={entriesOf(field, card.values.value)}
        words={wordsOf(field)}
        onChange={(items) => card.change(field.k, asTyped(items))}
      />
    </fieldset>
  );
}

function entriesOf(field: CardField, values: CardValues): readonly DrawItem[] {
  const lists = [normalOf(field, values), values[field.k], field.def].map(asList);
  return itemsIn(lists.find(({ length }) => length > 0));
}

const FORTUNE_COLOURS = new Map(
  Object.entries({
    大吉: '#c9142f',
    吉: '#d9620a',
    中吉: '#a97500',
    小吉: '#2f8a3b',
    末吉: '#2271a8',
    凶: '#5d44a3',
    大凶: '#555',
  }),
);

const FORTUNE_WORDS: ListWords = {
  unit: '運勢',
  min: 2,
  max: 10,
  ph: '運勢の名前',
  add: '新しい運勢',
  colourOf: ({ t }, index) => FORTUNE_COLOURS.get(t.trim()) ?? colourAt(index),
};

export function wordsOf({ unit, min, max, ph = '', add = '', sub, addSub, colOf }: CardField): ListWords {
  if (!unit) return FORTUNE_WORDS;
  return {
    unit,
    min: numberOr(min, 0) || 2,
    max: numberOr(max, 0) || 10,
    ph,
    add,
    ...(sub && { sub, ...(addSub && { addSub }) }),
    colourOf: (item, index) => ownColour(colOf, item, index) ?? colourAt(index),
  };
}

function ownColour(colOf: CardField['colOf'], item: DrawItem, index: number): string | null {
  try {
    const colour = colOf?.(item, index);
    return typeof colour === 'string' && /^#[0-9a-f]{3,8}$/i.test(colour) ? colour : null;
  } catch {
    return null;
  }
}
