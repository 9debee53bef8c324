import { BETA_ENDS } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { OV_SHELVES } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { type IconName, ListRow } from '../../../ui/index.ts';
import { finder, openedPane, openShelf, setOvCat } from '../find/filters.ts';
import { type Pane, panes, shelfLinks } from '../find/panes.ts';

const FAVOURITES = { id: 'fav', label: 'お気に入り' };
const SHELVES = OV_SHELVES.map(({ id, name }) => ({ id, label: name }));
const ICONS: Readonly<Record<string, IconName>> = {
  fav: 'star',
  rank: 'trophy',
  goal: 'target',
  move: 'sparkles',
  play: 'dice',
  collect: 'calendar',
  show: 'info',
  battle: 'swords',
  disturb: 'bolt',
};

interface SideListProps {
  onOpen(): unknown;
}

/** The shelves, and what else the tab has. */
export function SideList({ onOpen }: SideListProps) {
  const above = panes.value.filter(({ isAbove }) => isAbove);
  const below = panes.value.filter(({ isAbove }) => !isAbove);
  const links = shelfLinks.value.filter(({ count }) => count?.value !== 0);
  return (
    <nav class="overlay-shelves">
      {above.map((pane) => (
        <PaneRow key={pane.name} pane={pane} onOpen={onOpen} />
      ))}
      <ShelfRow {...FAVOURITES} onOpen={onOpen} />
      <hr />
      {SHELVES.map((shelf) => (
        <ShelfRow key={shelf.id} {...shelf} onOpen={onOpen} />
      ))}
      {below.length + links.length > 0 && <hr />}
      {below.map((pane) => (
        <PaneRow key={pane.name} pane={pane} onOpen={onOpen} />
      ))}
      {links.map(({ label, icon, count, onPress }) => (
        <ListRow key={label} icon={icon} count={count?.value} onPress={onPress}>
          {label}
        </ListRow>
      ))}
    </nav>
  );
}

/** Greyed while nothing on it fits what is looked for. Favourites are to be found all the same. */
function ShelfRow({ id, label, onOpen }: SideListProps & { id: string; label: string }) {
  const { countOn, hasShelf, shelf, isAcross } = finder.value;
  if (!hasShelf(id)) return null;
  const isBeta = id === 'battle' && Date.now() < Date.parse(BETA_ENDS);
  return (
    <ListRow
      icon={ICONS[id]}
      count={countOn(id)}
      current={openedPane.value === null && !isAcross && shelf === id}
      disabled={id !== FAVOURITES.id && countOn(id) === 0}
      onPress={() => {
        openShelf(id);
        onOpen();
      }}
    >
      {isBeta ? `${label} β` : label}
    </ListRow>
  );
}

function PaneRow({ pane: { name, label, icon, count }, onOpen }: SideListProps & { pane: Pane }) {
  const found = count?.();
  if (found === 0) return null;
  return (
    <ListRow
      icon={icon}
      count={found}
      current={openedPane.value === name}
      onPress={() => {
        setOvCat(name);
        onOpen();
      }}
    >
      {label}
    </ListRow>
  );
}
