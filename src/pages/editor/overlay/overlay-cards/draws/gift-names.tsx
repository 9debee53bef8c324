import { useEffect } from 'preact/hooks';
import { textOf } from '../../../../../rules/text.ts';
import { asList } from '../../../../../rules/values.ts';
import {
  chooseGift,
  fillOtherGiftNames,
  findGift,
  GiftPicture,
  knownGifts,
  loadGifts,
} from '../../../rules/gifts/index.ts';
import { Button, Icon, IconButton } from '../../../ui/index.ts';
import { type FieldProps, labelOf } from '../fields/field-view.ts';
import { withoutItem } from './templates.ts';
import { MOST_GIFTS } from './trigger.ts';

interface GiftNamesProps {
  names: readonly string[];
  onRemove(index: number): unknown;
  /** A gift that isn't there yet. */
  onAdd(name: string): unknown;
}

/** Gifts that are known by their names alone. */
export function GiftNames({ names, onRemove, onAdd }: GiftNamesProps) {
  useGiftPictures(names);
  const add = async () => {
    const gift = await chooseGift();
    if (gift?.name && !names.includes(gift.name)) onAdd(gift.name);
  };
  return (
    <div class="draw-gifts">
      {names.map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stored list may have a name twice.
        <span key={index} class="draw-gift">
          <NamedGift name={name} />
          <span data-no-i18n>{name}</span>
          <IconButton icon="close" label="外す" onPress={() => onRemove(index)} />
        </span>
      ))}
      <Button dense icon="plus" disabled={names.length >= MOST_GIFTS} onPress={add}>
        ギフトを追加
      </Button>
    </div>
  );
}

/** Its picture, as far as the page knows it. */
export function NamedGift({ name }: { name: string }) {
  const gift = findGift(knownGifts.value, { giftName: name });
  return gift?.img ? <GiftPicture gift={gift} /> : <Icon name="gift" />;
}

export function useGiftPictures(names: readonly string[]): void {
  const all = names.join('\n');
  useEffect(() => {
    if (!all) return;
    void loadGifts().then(() => fillOtherGiftNames(all.split('\n').map((giftName) => ({ giftName }))));
  }, [all]);
}

/** A setting that is such a list. */
export function GiftsSetting({ card, field, value }: FieldProps) {
  const names = asList(value)
    .filter((name) => name !== '' && typeof name === 'string')
    .map(textOf)
    .slice(0, MOST_GIFTS);
  const keep = (changed: readonly string[]) => card.change(field.k, changed);
  return (
    <fieldset class="field" aria-label={labelOf(field)}>
      <span class="field-label">{labelOf(field)}</span>
      <GiftNames
        names={names}
        onRemove={(index) => keep(withoutItem(names, index))}
        onAdd={(name) => keep([...names, name])}
      />
    </fieldset>
  );
}
