import { useEffect, useState } from 'preact/hooks';
import type { PickerGift } from '../../../../../rules/editor/rules.ts';
import { textOf } from '../../../../../rules/text.ts';
import { chooseGift, findGift, GiftPicture, knownGifts, loadGifts } from '../../../rules/gifts/index.ts';
import { bringImage } from '../../../rules/media/index.ts';
import { Button, chooseFile, Picture } from '../../../ui/index.ts';
import { type FieldProps, labelOf } from './field-view.ts';

/** A picture that the member site stores. */
const STORED_PICTURE = /^\/oi\/[0-9a-f]{64}\.(png|jpe?g|gif|webp|svg)$/;

export function PictureSetting({ card, field, value }: FieldProps) {
  const [isSending, setSending] = useState(false);
  const address = textOf(value ?? '');

  const bring = async () => {
    const file = await chooseFile('image/*');
    if (!file) return;
    setSending(true);
    const stored = await bringImage(file);
    setSending(false);
    if (stored) card.change(field.k, stored);
  };

  return (
    <div class="field">
      <span class="field-label">{labelOf(field)}</span>
      <div class="card-picture">
        {STORED_PICTURE.test(address) && <Picture address={address} />}
        <Button dense busy={isSending} onPress={bring}>
          画像を選ぶ
        </Button>
        {address && (
          <Button dense kind="quiet" onPress={() => card.change(field.k, '')}>
            外す
          </Button>
        )}
      </div>
    </div>
  );
}

/** What was chosen since the page was opened, by card and setting: the name alone, which is stored, may mean several. */
export const chosenGifts = new Map<string, PickerGift>();

/** Stored by its name. */
export function GiftSetting({ card, field, value }: FieldProps) {
  const name = textOf(value ?? '');
  useEffect(() => {
    if (name) void loadGifts();
  }, [name]);
  const gift = name ? findGift(knownGifts.value, { giftName: name }) : null;

  const choose = async () => {
    const chosen = await chooseGift({ chosen: name });
    if (!chosen) return;
    chosenGifts.set(`${card.kind.id}::${field.k}`, chosen);
    card.change(field.k, chosen.name);
  };
  return (
    <div class="field">
      <span class="field-label">{labelOf(field)}</span>
      <div class="card-picture">
        {gift && <GiftPicture gift={gift} />}
        <Button onPress={choose}>{name ? <span data-no-i18n>{name}</span> : '選ぶ'}</Button>
      </div>
    </div>
  );
}
