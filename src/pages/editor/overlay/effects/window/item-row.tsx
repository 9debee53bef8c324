import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { Icon, IconButton, type IconName, Picture } from '../../../ui/index.ts';
import type { EffectItem } from '../records/effect.ts';
import { removeItem } from '../records/items.ts';
import { selectedItem } from '../records/opened.ts';
import { itemName } from '../records/words.ts';

const ICONS: Readonly<Record<string, IconName>> = {
  video: 'film',
  image: 'photo',
  sound: 'speaker',
  wait: 'timer',
  captcha: 'lock',
};

interface ItemRowProps {
  item: EffectItem;
  place: number;
  order: ComponentChildren;
  /** Whether the row scrolls into view when it is first drawn. */
  comesIntoView: RefObject<boolean>;
  /** Its fields, which are there while it is selected. */
  children: ComponentChildren;
}

/** Something that the effect shows or plays. */
export function ItemRow({ item, place, order, comesIntoView, children }: ItemRowProps) {
  const { key, kind, url } = item;
  const isOpen = selectedItem.value === key;
  const { label, name } = itemName(item, place);
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (comesIntoView.current) row.current?.scrollIntoView({ block: 'nearest' });
  }, [comesIntoView]);
  return (
    <div ref={row} class={`effect-item ${isOpen ? 'effect-item-open' : ''}`} data-item={key}>
      <div class="effect-item-head">
        {order}
        <button
          type="button"
          class="effect-item-name"
          title="押すと設定が開きます"
          aria-expanded={isOpen}
          onClick={() => {
            selectedItem.value = isOpen ? null : key;
          }}
        >
          <span class="effect-item-picture">
            <Picture address={kind === 'image' ? url : null}>
              <Icon name={ICONS[kind] ?? 'box'} />
            </Picture>
          </span>
          <span>{label}</span>
          {name && (
            <span class="effect-item-file" title={name} data-no-i18n>
              {name}
            </span>
          )}
          <Icon name={isOpen ? 'shut' : 'open'} />
        </button>
        <IconButton icon="trash" label="この出すものを消す" danger onPress={() => removeItem(key)} />
      </div>
      {isOpen && <div class="effect-item-fields">{children}</div>}
    </div>
  );
}
