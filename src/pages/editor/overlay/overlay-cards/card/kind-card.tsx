import { BETA_ENDS, type OverlayKind } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { OV_BUNDLES } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { GuideLink } from '../../../frame/guide-link.tsx';
import { place, previewAddress } from '../../../frame/place.ts';
import { siteHref } from '../../../frame/site-page.ts';
import { StreamAddress, streamAddress } from '../../../frame/stream-address.tsx';
import { Badge, Button, Chip, EmojiText, FrameBox, JapaneseName, LinkButton } from '../../../ui/index.ts';
import { finder, pickKind } from '../find/filters.ts';
import { cardButtons } from '../find/panes.ts';
import { CardPreview } from '../previews/card-preview.tsx';
import { NearBox } from '../previews/near-box.tsx';
import { orientationOf, PREVIEW_SIZES, turnPreview } from '../previews/orientation.ts';
import { TestButton } from '../test-sends/test-button.tsx';
import { type OverlayCard as Card, overlayCard } from './card.ts';
import { CardForm } from './card-form.tsx';
import { clearOverlay, pressOverlayButton, resetOverlay } from './commands.ts';
import { KindIcon } from './kind-icon.tsx';
import { OverlayCard } from './overlay-card.tsx';
import { previewNews } from './preview-news.ts';

interface KindCardProps {
  /** The kind, or the bundle that it is in. */
  id: string;
  kind: OverlayKind;
}

/** One of the member site's overlays. */
export function KindCard({ id, kind }: KindCardProps) {
  const card = overlayCard(kind.id);
  if (!card) return null;
  const others = finder.value.offeredIn(id);
  const shown = others.length > 1 ? { id, ...OV_BUNDLES[id] } : kind;
  const orientation = orientationOf(kind);
  const size = PREVIEW_SIZES[orientation ?? 'landscape'];
  return (
    <OverlayCard
      card={id}
      kind={kind.id}
      icon={<KindIcon id={kind.id} icon={shown.icon ?? kind.icon} />}
      title={shown.name ?? kind.name}
      text={shown.desc ?? kind.desc}
      marks={
        <>
          {shown === kind && kind.guide && <GuideLink page={kind.guide} />}
          {ovBetaOn(kind) && <Badge kind="amber">β版</Badge>}
        </>
      }
      preview={
        <CardPreview
          sound={kind.sound ?? (others.some(({ sound }) => sound) && 'gap')}
          turn={orientation && { value: orientation, onChange: (value) => turnPreview(kind, value) }}
        >
          <NearBox {...size}>
            <FrameBox
              title="プレビュー"
              // Without the site's line there is no such page yet.
              src={streamAddress() && previewAddress(`?view=${kind.id}&preview=1`)}
              news={[previewNews(card).value]}
              {...size}
            />
          </NearBox>
        </CardPreview>
      }
      actions={<Actions card={card} />}
    >
      {kind.needApp && !place.inProgram && (
        <p class="card-note">
          実際に画面に出すにはアプリが必要です
          <LinkButton outside href={siteHref('/download')}>
            アプリをダウンロード→
          </LinkButton>
        </p>
      )}
      {kind.note && (
        <p class="card-note">
          <EmojiText text={kind.note} />
        </p>
      )}
      {others.length > 1 && <KindSwitch bundle={id} shown={kind} />}
      <CardForm card={card} />
    </OverlayCard>
  );
}

/** A part of the battles' beta ends with it. */
export function ovBetaOn({ betaUntil, beta }: OverlayKind): boolean {
  return Date.now() < Date.parse(betaUntil ?? (beta ? BETA_ENDS : ''));
}

function Actions({ card }: { card: Card }) {
  const { kind } = card;
  return (
    <>
      <StreamAddress query={`?view=${encodeURIComponent(kind.id)}`} />
      <div class="overlay-card-buttons">
        {!kind.noTest && <TestButton card={card} />}
        {cardButtons.value.map((CardButton) => (
          <CardButton key={CardButton.name} part={kind.id} />
        ))}
        {kind.cmds?.map(([key, label]) => (
          <Button key={key} onPress={() => pressOverlayButton(card, key)}>
            <EmojiText text={label} />
          </Button>
        ))}
      </div>
      <div class="overlay-card-buttons">
        <Button
          kind="quiet"
          title="表示設定を初期値に戻す"
          disabled={card.definition.value === null}
          onPress={() => resetOverlay(card)}
        >
          設定を初期化
        </Button>
        {!kind.noClear && (
          <Button kind="danger" title="溜まっている中身を0に戻す" onPress={() => clearOverlay(card)}>
            集計をリセット
          </Button>
        )}
      </div>
    </>
  );
}

/** A bundle's card shows one of its kinds. */
function KindSwitch({ bundle, shown }: { bundle: string; shown: OverlayKind }) {
  const { offeredIn, fittingKinds } = finder.value;
  const all = offeredIn(bundle);
  const fitting = fittingKinds(bundle);
  const listed = fitting.length > 0 ? fitting : all;
  const count = `${all.length}種類`;
  return (
    <fieldset class="field" aria-label="種類">
      <p class="kind-count">
        <span class="field-label">種類</span>
        <span class="field-note">
          {listed.length < all.length ? `${count}のうち${listed.length}種類` : `${count}から選ぶ`}
        </span>
      </p>
      <div class="kind-switch">
        {listed.map((kind) => (
          <Chip key={kind.id} chosen={kind === shown} onPress={() => pickKind(kind.id)}>
            <KindIcon {...kind} />
            <JapaneseName text={kind.name} />
          </Chip>
        ))}
      </div>
    </fieldset>
  );
}
