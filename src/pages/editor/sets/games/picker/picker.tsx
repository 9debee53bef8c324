import { signal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { Chip, Empty, Failed, goOnAt, Picture, Reading, Select } from '../../../ui/index.ts';
import { type CardOrder, type GameCard, groupByGame, inOrder } from '../cards.ts';
import { games, gamesState, gpLoad, gpPopRead, popularity, popularityState } from '../catalogue.ts';
import { GameOffer } from './game-offer.tsx';

/** Where it stands in the page. */
const place = { current: null as HTMLElement | null };

export function scrollToPicker(): void {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  place.current?.scrollIntoView({ behavior: isCalm ? 'auto' : 'smooth' });
  goOnAt(place.current?.querySelector('h2'));
}

/** All games to choose from, below the streamer's own sets. */
export function GamePicker() {
  return (
    <section ref={place} class="games">
      <header class="games-head">
        <h2>ゲームを選ぶ</h2>
        <p>「＋ 新しく作る」で、そのゲームのアクションセットができます</p>
        <OrderSelect />
      </header>
      {games.value ? (
        <Games cards={games.value} />
      ) : gamesState.value.is === 'failed' ? (
        <Failed text="ゲームの一覧を読み込めませんでした。通信を確認してください。" onRetry={gpLoad} />
      ) : (
        <Reading />
      )}
    </section>
  );
}

const order = signal<CardOrder>('rec');
/** The last one that was chosen: what it needs may still be on its way. */
let wished: CardOrder = 'rec';

async function chooseOrder(chosen: CardOrder) {
  wished = chosen;
  if (chosen === 'pop') await gpPopRead(true);
  if (wished === chosen) order.value = chosen === 'pop' && !popularity.value ? 'rec' : chosen;
}

function OrderSelect() {
  const state = popularityState.value;
  const isMissing = state.is === 'failed' && state.status === 404;
  return (
    <Select
      bare
      dense
      label="並び順"
      value={order.value}
      options={[
        { value: 'rec', label: 'おすすめ順' },
        { value: 'pop', label: isMissing ? '人気順（ここでは使えません）' : '人気順', disabled: isMissing },
        { value: 'new', label: '新しい順' },
      ]}
      onChange={chooseOrder}
    />
  );
}

/** One of the games that can be played in several ways, or all others. Null: no filter. */
const filter = signal<string | null>(null);
const OTHERS = '';

function Games({ cards }: { cards: readonly GameCard[] }) {
  const grid = useRef<HTMLDivElement>(null);
  const height = useRef(0);
  if (cards.length === 0) return <Empty icon="game" text="いま始められるゲームはありません。" />;

  const groups = groupByGame(cards);
  const large = groups.filter((group) => group.cards.length > 1);
  const small = large.length > 0 ? groups.filter((group) => group.cards.length === 1) : [];
  const picked = filter.value === OTHERS ? small : large.filter(({ name }) => name === filter.value);
  const chosen = picked.length > 0 ? filter.value : null;
  const shown = chosen === null ? cards : picked.flatMap((group) => group.cards);
  const choose = (game: string | null) => {
    // With fewer cards the page would get shorter, and move under the pointer.
    height.current = grid.current?.offsetHeight ?? 0;
    filter.value = game;
  };
  return (
    <>
      {large.length > 0 && (
        <div class="games-filter">
          <Chip chosen={chosen === null} onPress={() => choose(null)}>
            すべて
          </Chip>
          {large.map((group) => (
            <Chip
              key={group.name}
              chosen={chosen === group.name}
              count={group.cards.length}
              onPress={() => choose(group.name)}
            >
              <Picture address={group.icon} />
              <span data-no-i18n>{group.name}</span>
            </Chip>
          ))}
          {small.length > 0 && (
            <Chip chosen={chosen === OTHERS} count={small.length} onPress={() => choose(OTHERS)}>
              <span class="games-stack">
                {small.slice(0, 4).map(({ name, icon }) => (
                  <Picture key={name} address={icon} />
                ))}
              </span>
              そのほかのゲーム
            </Chip>
          )}
        </div>
      )}
      <div ref={grid} class="games-grid" style={{ minBlockSize: chosen === null ? undefined : `${height.current}px` }}>
        {inOrder(shown, order.value, popularity.value).map((card) => (
          <GameOffer key={card.key} card={card} />
        ))}
      </div>
    </>
  );
}
