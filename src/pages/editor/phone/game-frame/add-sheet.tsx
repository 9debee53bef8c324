import { type ReadonlySignal, useComputed } from '@preact/signals';
import { useEffect, useRef, useState } from 'preact/hooks';
import { measureContent } from '../../../overlays/my-screen/measure.ts';
import { previewAddress } from '../../frame/place.ts';
import { overlayToken } from '../../frame/stream-address.tsx';
import { appAlert, Button, Chip, Icon, Segments, Sheet } from '../../ui/index.ts';
import type { FrameEditing } from './editing.ts';
import { alwaysShown } from './item-name.ts';
import { type FrameEvent, type FrameItem, isOverlay } from './layout.ts';
import { useLivePictures } from './live-pictures.ts';
import { EVENTS, MOST_OVERLAYS, withNew } from './pile.ts';
import { SHELF, type ShelfEntry } from './shelf/index.ts';
import { type Fractions, union } from './snapping.ts';

interface AddSheetProps {
  editing: FrameEditing;
  onClose(): unknown;
}

/** Tells the streamer, too, when no overlay can be added. */
function isFull(items: readonly FrameItem[]): boolean {
  if (items.filter(isOverlay).length < MOST_OVERLAYS) return false;
  void appAlert(`重ねられるのは${MOST_OVERLAYS}個までです。どれかを外してから足してください。`);
  return true;
}

/** Where an overlay is chosen, and around a game also when it shows. */
export function AddSheet({ editing, onClose }: AddSheetProps) {
  const { shape } = editing;
  const [chosen, setChosen] = useState<ShelfEntry | null>(null);
  const [waits, setWaits] = useState(false);
  const [event, setEvent] = useState<FrameEvent>();

  function choose(entry: ShelfEntry) {
    if (isFull(editing.items.peek())) return;
    if (shape.isGame) setChosen(entry);
    else place(entry);
  }
  function place(entry: ShelfEntry) {
    const items = editing.items.peek();
    if (isFull(items)) return;
    editing.change(withNew(items, entry, { when: waits ? event : undefined, behind: shape.isGame }));
    editing.select(entry.id);
    onClose();
  }

  if (!chosen) {
    const entries = SHELF.filter(({ id }) => !editing.items.value.some((item) => item.id === id));
    return (
      <Sheet title="重ねる物を足す" onClose={onClose}>
        {entries.length ? <Shelf entries={entries} onChoose={choose} /> : <p>ぜんぶ並べてあります。</p>}
      </Sheet>
    );
  }
  const { name: title } = chosen;
  return (
    <Sheet
      title={title}
      onClose={onClose}
      foot={
        <Button kind="main" icon="plus" disabled={waits && !event} onPress={() => place(chosen)}>
          乗せる
        </Button>
      }
    >
      <Segments
        labelled
        low
        label="出す時間"
        value={waits}
        options={[
          { value: false, label: alwaysShown() },
          { value: true, label: '来たときだけ', icon: 'bolt' },
        ]}
        onChange={(wanted: boolean) => setWaits(wanted)}
      />
      {waits && (
        <div class="field">
          <span class="field-label">きっかけ</span>
          <div class="shelf-when">
            {EVENTS.map(([label, when]) => (
              <Chip key={label} chosen={when === event} onPress={() => setEvent(when)}>
                {label}
              </Chip>
            ))}
          </div>
        </div>
      )}
    </Sheet>
  );
}

/** In this order, after what every account has. */
const GROUPS: Readonly<Record<NonNullable<ShelfEntry['cat']>, string>> = {
  gift: 'ギフト',
  like: 'いいね',
  follow: 'フォロー',
  comment: 'コメント',
  battle: 'バトル',
  lottery: '抽選',
  disturb: '妨害',
  subscribe: 'そのほか',
};

function Shelf({ entries, onChoose }: { entries: readonly ShelfEntry[]; onChoose(entry: ShelfEntry): void }) {
  const list = useRef<HTMLDivElement>(null);
  const groups = [[undefined, 'いつもの'], ...Object.entries(GROUPS)]
    .map(([group, title]) => ({ title, cards: entries.filter(({ cat }) => cat === group) }))
    .filter(({ cards }) => cards.length);
  const live = useLivePictures(
    list,
    groups.flatMap(({ cards }) => cards.map(({ id }) => id)),
  );
  return (
    <div ref={list} class="shelf">
      {groups.map(({ title, cards }) => (
        <section key={title}>
          <h3>{title}</h3>
          {cards.map((entry) => (
            <Card key={entry.id} entry={entry} live={live} onPress={() => onChoose(entry)} />
          ))}
        </section>
      ))}
    </div>
  );
}

interface CardProps {
  entry: ShelfEntry;
  live: ReadonlySignal<readonly string[]>;
  onPress(): void;
}

function Card({ entry: { id, qs, name: label, icon }, live, onPress }: CardProps) {
  // Computed, so that a change draws this card alone.
  const isLive = useComputed(() => live.value.includes(id));
  return (
    <button type="button" class="shelf-card" data-id={id} onClick={onPress}>
      <span class="shelf-picture">
        {isLive.value && overlayToken() ? <LivePicture query={qs} icon={icon} /> : <Icon name={icon} />}
      </span>
      <span class="shelf-name">
        <Icon name={icon} />
        {label}
      </span>
    </button>
  );
}

/** After it has loaded, and once more when all that comes by and by is there. */
const LOOKS_MS = [800, 2800];

/** Many overlays fill only an edge or a corner: what is seen of one comes into the middle. */
function LivePicture({ query, icon }: { query: string; icon: ShelfEntry['icon'] }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [isLoaded, setLoaded] = useState(false);
  const [isThere, setThere] = useState(false);
  const [seen, setSeen] = useState<Fractions | null>(null);
  useEffect(() => {
    if (!isLoaded) return;
    const look = () => {
      const part = frame.current && measureContent(frame.current);
      if (part) setSeen((former) => (former ? union(former, part) : part));
      setThere(true);
    };
    const timers = LOOKS_MS.map((ms) => setTimeout(look, ms));
    return () => timers.forEach(clearTimeout);
  }, [isLoaded]);
  return (
    <>
      {!isThere && <Icon name={icon} />}
      <iframe
        ref={frame}
        title="プレビュー"
        tabIndex={-1}
        inert
        src={previewAddress(`${query}&preview=1`)}
        style={seen ? closeUp(seen) : undefined}
        onLoad={() => setLoaded(true)}
      />
    </>
  );
}

/** A strip is enlarged until it can be read, though its ends are cut. */
function closeUp({ x, y, w, h }: Fractions) {
  const zoom = Math.max(1, Math.min(0.94 / w, 0.94 / h, 1.3), Math.min(0.25 / h, 2.5));
  return { '--zoom': zoom, '--x': x + w / 2, '--y': y + h / 2 };
}
