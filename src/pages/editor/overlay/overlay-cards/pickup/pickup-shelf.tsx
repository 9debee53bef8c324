/*
 * Draws the pickup pane: titled sections of tiles, each with a running preview, a name and a line
 * of text, and a press on a tile opens that overlay. Both the shelf and its count work the
 * sections out afresh from the current time and what the account is offered, so nothing is stored
 * between them.
 */
import { themeNow } from '../../../../overlays/themes/now.ts';
import { sitePicture } from '../../../frame/site-page.ts';
import { Badge, Empty, JA_VIEWER, JapaneseName, Picture } from '../../../ui/index.ts';
import { KindIcon } from '../card/kind-icon.tsx';
import { openOverlay } from '../find/filters.ts';
import { ovAvail } from '../offered/index.ts';
import { KindPreview } from '../previews/kind-preview.tsx';
import { PREVIEW_SIZES } from '../previews/orientation.ts';
import { pickupSections, type Tile } from './sections.ts';

const sectionsNow = () => pickupSections(themeNow(), ovAvail);

/**
 * Counts the very tiles the shelf would draw. At 0 the pane isn't offered, which matches the
 * shelf's own empty state.
 */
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
  // A tile without imgEn falls back to img, so other viewers than Japanese ones may still get the
  // Japanese picture.
  const picture = JA_VIEWER() ? img : imgEn;
  // Of what is new it is half a sentence, and translated only as a whole.
  const text = isNew && !JA_VIEWER() ? '' : sub;
  return (
    <button type="button" class="pickup-tile" onClick={() => openOverlay(kind.id)}>
      <KindPreview id={kind.id} {...PREVIEW_SIZES.landscape}>
        <Picture address={picture && sitePicture(picture)}>
          <KindIcon {...kind} />
        </Picture>
      </KindPreview>
      <strong>
        {isNew && <Badge>NEW</Badge>}
        <JapaneseName text={kind.name} />
      </strong>
      <span>{text || kind.desc}</span>
    </button>
  );
}
