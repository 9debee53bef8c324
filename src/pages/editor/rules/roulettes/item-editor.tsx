import { useState } from 'preact/hooks';
import { ROULETTE_ITEM_NAME_MAX, ROULETTE_ITEMS_MAX } from '../../../../rules/matching/trigger-match.ts';
import { Button, chooseFile, DragList, Icon, IconButton, Menu, Picture, Segments, TextField } from '../../ui/index.ts';
import { bringImage, chooseImage, ingestImage, resolveActionImage } from '../media/index.ts';
import { riChances, riFmt, riParsePct, riStep, riSumText } from './chances.ts';
import { type ItemRow, newItem, type RouletteDraft, type RouletteEditing } from './tag-editing.ts';

interface EditorProps {
  editing: RouletteEditing;
  draft: RouletteDraft;
}

/** What a roulette spins. */
export function ItemEditor({ editing, draft }: EditorProps) {
  const { mode, display, items } = draft;
  const { change } = editing.record;
  return (
    <section class="roulette-items">
      <h3>回す中身</h3>
      <Segments
        label="回す中身"
        value={mode}
        options={[
          { value: 'gifts', label: 'ギフトから選ぶ' },
          { value: 'items', label: '自分で項目を書く' },
        ]}
        onChange={(wanted) => {
          const isFirst = wanted === 'items' && items.length === 0;
          change({ mode: wanted, ...(isFirst && { items: [newItem()] }) });
        }}
      />
      {mode === 'items' ? (
        <>
          <Items editing={editing} draft={draft} />
          <h3>ギフト一覧での出し方</h3>
          <Segments
            label="ギフト一覧での出し方"
            value={display}
            options={[
              { value: 'spin', label: '回すときだけ出す' },
              { value: 'always', label: 'いつも並べておく' },
            ]}
            onChange={(wanted) => change({ display: wanted })}
          />
        </>
      ) : (
        <p class="field-note">ギフトは、アクション一覧のカードにある「ルーレット対象外」を押して入れます。</p>
      )}
    </section>
  );
}

function Items({ editing, draft: { items } }: EditorProps) {
  const [newKey, setNewKey] = useState<number | null>(null);
  const chances = riChances(items);
  const { text, isOdd } = riSumText(items);
  const show = (rows: readonly ItemRow[]) => editing.record.change({ items: rows });
  return (
    <>
      <div class="roulette-heads">
        <span>画像</span>
        <span>項目の名前（配信画面に出る文字）</span>
        <span>当たる確率</span>
      </div>
      <DragList tight items={items} keyOf={({ key }) => key} onMove={show}>
        {(item, order) => (
          <div class="roulette-item">
            {order}
            <ItemPicture editing={editing} item={item} />
            <TextField
              bare
              eager
              label="項目の名前"
              placeholder="項目の名前"
              maxLength={ROULETTE_ITEM_NAME_MAX}
              startsFocused={item.key === newKey}
              value={item.name}
              onChange={(name) => editing.changeItem(item.key, { name })}
            />
            <Chance
              pct={item.pct}
              share={chances.get(item)}
              onChange={(pct) => editing.changeItem(item.key, { pct })}
            />
            <IconButton
              icon="trash"
              label="削除"
              danger
              onPress={() => show(items.filter(({ key }) => key !== item.key))}
            />
          </div>
        )}
      </DragList>
      <div class="roulette-sum">
        <Button
          icon="plus"
          disabled={items.length >= ROULETTE_ITEMS_MAX}
          onPress={() => {
            const item = newItem();
            setNewKey(item.key);
            show([...items, item]);
          }}
        >
          項目を追加
        </Button>
        <p class={isOdd ? 'roulette-odd' : ''}>{text}</p>
      </div>
    </>
  );
}

interface ChanceProps {
  /** Null: an equal share of what the others leave. */
  pct: number | null;
  /** As it will spin. Undefined while the item has no name. */
  share: number | undefined;
  onChange(pct: number | null): unknown;
}

function Chance({ pct, share, onChange }: ChanceProps) {
  const step = (direction: 1 | -1) => onChange(riStep(pct ?? share ?? 0, direction));
  return (
    <div class="roulette-chance">
      <div class="number-box">
        <button type="button" title="1%下げる" aria-label="1%下げる" disabled={pct === 0} onClick={() => step(-1)}>
          <Icon name="minus" />
        </button>
        <TextField
          bare
          eager
          label="当たる確率"
          placeholder="おまかせ"
          value={pct === null ? '' : riFmt(pct)}
          onChange={(text) => {
            const typed = riParsePct(text);
            if (typed !== undefined) onChange(typed);
          }}
        />
        <button type="button" title="1%上げる" aria-label="1%上げる" disabled={pct === 100} onClick={() => step(1)}>
          <Icon name="plus" />
        </button>
      </div>
      <span class="roulette-share" dir="ltr">
        {shareText(pct, share)}
      </span>
      {pct !== null && <IconButton icon="close" label="おまかせに戻す" onPress={() => onChange(null)} />}
    </div>
  );
}

/** Fixed chances that don't add up to 100 % aren't the real ones: then these stand behind. */
function shareText(pct: number | null, share: number | undefined): string {
  const real = share === undefined ? '' : `${riFmt(share)}%`;
  if (pct === null) return real;
  return real === '' || real === `${riFmt(pct)}%` ? '%' : `% → ${real}`;
}

function ItemPicture({ editing, item: { key, image } }: { editing: RouletteEditing; item: ItemRow }) {
  const isArriving = editing.arriving.value.has(key);
  return (
    <Menu
      look="icon"
      label={image ? '画像を変える' : '画像を付ける（任意）'}
      button={
        isArriving ? (
          <span class="ring" />
        ) : (
          <Picture address={resolveActionImage(image)}>
            <Icon name="plus" />
          </Picture>
        )
      }
      items={[
        {
          label: 'ファイルから選ぶ',
          icon: 'export',
          async onPress() {
            const file = await chooseFile('image/*');
            if (file) editing.bringPicture(key, bringImage(file));
          },
        },
        {
          label: '同梱から選ぶ',
          icon: 'box',
          async onPress() {
            const chosen = await chooseImage();
            if (chosen) editing.bringPicture(key, ingestImage(chosen));
          },
        },
        ...(image || isArriving
          ? [{ label: '画像を外す', icon: 'trash' as const, onPress: () => editing.clearPicture(key) }]
          : []),
      ]}
    />
  );
}
