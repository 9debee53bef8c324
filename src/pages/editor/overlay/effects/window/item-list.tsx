import { useEffect, useRef, useState } from 'preact/hooks';
import { Button, chooseFiles, DragList, Icon, Menu } from '../../../ui/index.ts';
import { captchaOffers } from '../../overlay-cards/index.ts';
import { type EffectItem, newItem } from '../records/effect.ts';
import { addCaptcha, addItem, hasRoom, takeMedium } from '../records/items.ts';
import { loadLibrary } from '../records/library.ts';
import { changeItems, selectedItem } from '../records/opened.ts';
import { dropFiles } from '../records/uploads.ts';
import { ItemFields } from './item-fields.tsx';
import { ItemRow } from './item-row.tsx';
import { LibraryList } from './library-list.tsx';
import { useFileDrop } from './use-file-drop.ts';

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
    if (files.length === 0) return;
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
  const isDrawn = useRef(false);
  useEffect(() => {
    isDrawn.current = true;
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
            <ItemRow item={item} place={place} order={order} comesIntoView={isDrawn}>
              <ItemFields
                item={item}
                onLibrary={() => toggleLibrary(item.key)}
                library={
                  library === item.key && (
                    <LibraryList
                      kind={item.kind}
                      onPick={(medium) => {
                        setLibrary(null);
                        takeMedium(medium, item.key);
                      }}
                    />
                  )
                }
              />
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
            ...captchaOffers().map(({ card, name, note }) => ({
              icon: 'lock' as const,
              label: name,
              note: <small>{note}</small>,
              onPress: () => addCaptcha(card),
            })),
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

const Note = () => <small>動画・画像・音</small>;
