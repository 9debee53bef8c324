import { HOME_HOT_OV } from '../../../../../rules/editor/season-news.ts';
import { ovById, ovShelfOf } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { setTopTab } from '../../../frame/tabs.ts';
import { KindIcon, KindPreview, ovAvail } from '../../../overlay/overlay-cards/index.ts';
import type { GameCard } from '../../../sets/games/index.ts';
import { Button, Icon, type IconName } from '../../../ui/index.ts';
import { homePickOpen } from './open-way.ts';
import { popularGames, type Slide, shortName } from './pickup.ts';
import { SlidePicture } from './slide-picture.tsx';
import { ComingTiles, type Tile, TileRow } from './tile-row.tsx';

/** As wide as the overlays are laid out, before they are shrunk to their tiles. */
const PREVIEW = { width: 1067, height: 600 };

interface RowsProps {
  /** What they show is still being read. */
  isComing: boolean;
}

export function NewRow({ slides, isComing }: RowsProps & { slides: readonly Slide[] }) {
  const tiles = slides
    .filter(({ isPopular }) => !isPopular)
    .map((slide) => ({
      key: slide.title,
      name: shortName(slide),
      isNew: true,
      view: <SlidePicture picture={slide.picture} />,
      onPress: () => homePickOpen(slide.way),
    }));
  if (tiles.length === 0 && !isComing) return null;
  return (
    <section class="welcome-part">
      <Head icon="sparkles" title="新着" text="新しく追加されたもの" />
      {isComing ? <ComingTiles /> : <TileRow label="新着" tiles={tiles} />}
    </section>
  );
}

export function PopularRows({ cards, isComing }: RowsProps & { cards: readonly GameCard[] }) {
  const overlays = HOME_HOT_OV.flatMap((id): Tile[] => {
    const kind = ovById(id);
    if (!kind || !ovAvail(id) || !ovShelfOf(id)) return [];
    return [
      {
        key: id,
        name: kind.name,
        view: (
          <KindPreview id={id} {...PREVIEW}>
            <KindIcon {...kind} />
          </KindPreview>
        ),
        onPress: () => homePickOpen({ to: 'overlay', id }),
      },
    ];
  });
  const games = popularGames(cards).map(({ key, name, cover, icon }) => ({
    key,
    name,
    view: <SlidePicture picture={{ address: cover || icon }} />,
    onPress: () => homePickOpen({ to: 'game', key }),
  }));
  if (overlays.length + games.length === 0 && !isComing) return null;
  return (
    <section class="welcome-part">
      <Head icon="fire" title="人気" text="迷ったらまずはここから" />
      <PopularRow title="オーバーレイ" tiles={overlays} onMore={() => setTopTab('overlay')} />
      <PopularRow title="ゲーム" tiles={games} isComing={isComing} onMore={() => setTopTab('game')} />
    </section>
  );
}

interface PopularRowProps extends Partial<RowsProps> {
  title: string;
  tiles: readonly Tile[];
  onMore(): unknown;
}

function PopularRow({ title, tiles, isComing = false, onMore }: PopularRowProps) {
  if (tiles.length === 0 && !isComing) return null;
  return (
    <>
      <header class="welcome-head">
        <h3>{title}</h3>
        <Button kind="quiet" onPress={onMore}>
          すべて見る
          <Icon name="next" />
        </Button>
      </header>
      {isComing ? <ComingTiles /> : <TileRow label={title} tiles={tiles} />}
    </>
  );
}

function Head({ icon, title, text }: { icon: IconName; title: string; text: string }) {
  return (
    <header class="welcome-title">
      <Icon name={icon} />
      <h2>{title}</h2>
      <p>{text}</p>
    </header>
  );
}
