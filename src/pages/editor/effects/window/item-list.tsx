import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { Button, chooseFiles, DragList, Icon, IconButton, type IconName, Menu, Picture } from '../../ui/index.ts';
import { type EffectItem, newItem } from '../records/effect.ts';
import { addItem, hasRoom, removeItem, takeMedium } from '../records/items.ts';
import { loadLibrary } from '../records/library.ts';
import { changeItems, selectedItem } from '../records/opened.ts';
import { dropFiles } from '../records/uploads.ts';
import { itemName } from '../records/words.ts';
import { ItemFields } from './item-fields.tsx';
import { LibraryList } from './library-list.tsx';
import { useFileDrop } from './use-file-drop.ts';

const ICONS: Readonly<Record<string, IconName>> = {
  video: 'film',
  image: 'photo',
  sound: 'speaker',
  wait: 'timer',
  captcha: 'lock',
};
const ACCEPTED =
  'video/mp4,video/webm,.mp4,.webm,image/png,image/jpeg,image/gif,image/webp,image/svg+xml,.svg,audio/*,.mp3,.wav,.ogg,.m4a';

interface ItemListProps {
  items: readonly EffectItem[];
}

/** What the effect shows and plays, from the front to the back and from the first to the last. */
export function ItemList({ items }: ItemListProps) {
  const [hasZone, setZone] = useState(false);
  /** Whose list of ready-made media is open: an item's, or the one for new items. */
  const [library, setLibrary] = useState<number | 'all' | null>(null);
  const toggleLibrary = async (whose: number | 'all') => {
    if (library === whose) setLibrary(null);
    else if (await loadLibrary()) setLibrary(whose);
  };
  const pickFiles = async () => {
    const files = await chooseFiles(ACCEPTED);
    setZone(false);
    dropFiles(files, null);
  };
  const section = useRef<HTMLElement>(null);
  useFileDrop(section, (files, target) => {
    const row = target.closest<HTMLElement>('[data-item]')?.dataset.item;
    setZone(false);
    dropFiles(files, row === undefined ? null : Number(row));
  });
  const isZoneShown = hasZone || items.length === 0;
  // The window opens at its top. An item that is added later comes into view.
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
  }, []);

  return (
    <section ref={section} class="effect-items">
      <h3>出すもの</h3>
      {items.length > 0 && (
        <DragList
          items={items}
          keyOf={({ key }) => key}
          up="上へ（手前・先に）"
          down="下へ（奥・後に）"
          onMove={(moved, _from, to) => {
            changeItems(() => moved);
            selectedItem.value = moved[to]?.key ?? null;
          }}
        >
          {(item, order, place) => (
            <ItemRow item={item} place={place} order={order} comesIntoView={isOpen}>
              <ItemFields item={item} onLibrary={() => toggleLibrary(item.key)} />
              {library === item.key && (
                <LibraryList
                  kind={item.kind}
                  onPick={(medium) => {
                    setLibrary(null);
                    takeMedium(medium, item.key);
                  }}
                />
              )}
            </ItemRow>
          )}
        </DragList>
      )}
      {isZoneShown && (
        <button type="button" class="drop-zone" onClick={pickFiles}>
          <Icon name="export" />
          <span>ここにファイルをドロップ</span>
          <strong>またはクリックして選択</strong>
          <small>動画・画像・音（まとめて入れられます）</small>
        </button>
      )}
      <div class="effect-add">
        <Menu
          button={
            <>
              <Icon name="plus" />
              追加
            </>
          }
          items={[
            {
              icon: 'export',
              label: 'ファイルから',
              note: <Note />,
              onPress: () => (isZoneShown ? void pickFiles() : setZone(true)),
            },
            { icon: 'folder', label: '用意された素材から', note: <Note />, onPress: () => toggleLibrary('all') },
          ]}
        />
        <Button kind="quiet" icon="timer" onPress={() => hasRoom() && addItem(newItem('wait'))}>
          待機
        </Button>
      </div>
      {library === 'all' && (
        <LibraryList
          onPick={(medium) => {
            setLibrary(null);
            takeMedium(medium, null);
          }}
        />
      )}
    </section>
  );
}

const Note = () => <small class="menu-note">動画・画像・音</small>;

interface ItemRowProps {
  item: EffectItem;
  place: number;
  order: ComponentChildren;
  comesIntoView: RefObject<boolean>;
  /** Its fields, which are there while it is selected. */
  children: ComponentChildren;
}

function ItemRow({ item, place, order, comesIntoView, children }: ItemRowProps) {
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
            <span class="effect-item-file" data-no-i18n>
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
