import { streamAddress } from '../../frame/stream-address.tsx';
import { siteAddress } from '../../pc-games/index.ts';
import { Badge, Empty, FrameBox, JA_VIEWER, JapaneseName, Picture } from '../../ui/index.ts';
import { KindIcon } from '../card/kind-icon.tsx';
import { ovAvail } from '../find/account.ts';
import { openOverlay } from '../find/filters.ts';
import { NearBox } from '../previews/near-box.tsx';
import { NOV_PREV_SIZE } from '../previews/orientation.ts';
import { ovRecSections, type Tile } from './sections.ts';

const sectionsNow = () => ovRecSections(window.__QVR_THEME_NOW ?? Date.now(), ovAvail);

export const pickupCount = () => sectionsNow().reduce((sum, { tiles }) => sum + tiles.length, 0);

export function PickupShelf() {
  const sections = sectionsNow();
  if (sections.length === 0) return <Empty icon="sparkles" text="今はありません。" />;
  return sections.map(({ title, text, tiles }) => (
    <section key={title} class="pickup">
      <h2>{title}</h2>
      <p>{text}</p>
      <div class="pickup-tiles">
        {tiles.map((tile) => (
          <PickupTile key={tile.kind.id} {...tile} />
        ))}
      </div>
    </section>
  ));
}

/** Leads to the overlay's card. */
function PickupTile({ kind, img, imgEn = img, sub, isNew }: Tile) {
  const size = NOV_PREV_SIZE.landscape;
  const picture = JA_VIEWER() ? img : imgEn;
  return (
    <button type="button" class="pickup-tile" onClick={() => openOverlay(kind.id)}>
      <NearBox {...size}>
        {streamAddress() ? (
          <FrameBox title="プレビュー" src={`/o/app?view=${kind.id}&preview=1`} {...size} />
        ) : (
          <Picture address={picture && withCors(siteAddress(picture))}>
            <KindIcon {...kind} />
          </Picture>
        )}
      </NearBox>
      <strong>
        {isNew && <Badge>NEW</Badge>}
        <JapaneseName text={kind.name} />
      </strong>
      <span>{sub || kind.desc}</span>
    </button>
  );
}

/** The site lends its pictures to other origins when it is asked like this. */
const withCors = (address: string) => `${address}${address.includes('?') ? '&' : '?'}cors=1`;
