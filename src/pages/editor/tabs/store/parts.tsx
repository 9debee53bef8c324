/** What several views of the store show. */
import type { ComponentChildren } from 'preact';
import type { CreatorProfile, LinkSite, StoreWork } from '../../../../rules/editor/store-records.ts';
import { PLAT_ALL } from '../../../../rules/overlay/catalogue/sites.ts';
import type { Platform } from '../../../../rules/platforms.ts';
import { SITES, SiteLogo } from '../../account/index.ts';
import { Button, Icon, Picture } from '../../ui/index.ts';
import { siteUrl, webAddress } from './addresses.ts';
import { showCreator, showView, type View } from './place.ts';
import { KINDS } from './works.ts';

/** In their order. The mark stands for the site's logo. */
export const LINK_SITES: Readonly<Record<LinkSite, { label: string; mark: string }>> = {
  x: { label: 'X', mark: '𝕏' },
  tiktok: { label: 'TikTok', mark: '♪' },
  youtube: { label: 'YouTube', mark: '▶' },
  twitch: { label: 'Twitch', mark: 't' },
  kick: { label: 'Kick', mark: 'K' },
};

interface CreatorIconProps {
  /** A path at the member site. */
  logo?: string | null | undefined;
  /** A file that was just chosen, in its place. */
  preview?: string | undefined;
  name: string;
}

/** A circle with the name's first letter, and the logo over it. */
export function CreatorIcon({ logo, preview, name }: CreatorIconProps) {
  const [letter = '？'] = name.trim();
  return (
    <span class="store-icon" aria-hidden="true" data-no-i18n>
      {letter}
      <Picture address={preview || siteUrl(logo)} />
    </span>
  );
}

export function CreatorLinks({ links = {} }: Pick<CreatorProfile, 'links'>) {
  return (Object.keys(LINK_SITES) as LinkSite[]).map((site) => {
    const address = links[site] && webAddress(links[site]);
    const { label, mark } = LINK_SITES[site];
    return (
      address && (
        <a key={site} class="chip" href={address} target="_blank" rel="noopener nofollow noreferrer">
          <span aria-hidden="true">{mark}</span>
          {label}
        </a>
      )
    );
  });
}

/** Who made it: leads to the creator's other works. */
export function By({ by, shop, logo }: Pick<StoreWork, 'by' | 'shop' | 'logo'>) {
  if (!by || !shop) return <PlainBy by={by} />;
  return (
    <p class="store-by">
      作：
      <button type="button" onClick={() => showCreator(shop)}>
        <CreatorIcon logo={logo} name={by} />
        <span title={by} data-no-i18n>
          {by}
        </span>
      </button>
    </p>
  );
}

export function PlainBy({ by }: { by: StoreWork['by'] | undefined }) {
  return (
    <p class="store-by">
      作：
      {by ? (
        <span title={by} data-no-i18n>
          {by}
        </span>
      ) : (
        <span>（屋号なし）</span>
      )}
    </p>
  );
}

/** All of them, those greyed where the work doesn't run. */
export function SiteLogos({ sites }: { sites: readonly Platform[] }) {
  return (
    <span class="store-sites">
      {PLAT_ALL.map((site) => (
        <span key={site} title={SITES[site].name} data-off={!sites.includes(site) || undefined}>
          <SiteLogo site={site} />
        </span>
      ))}
    </span>
  );
}

type PictureFacts = Pick<StoreWork, 'kind' | 'kindLabel' | 'title' | 'thumb'>;

export function WorkPicture({ kind, kindLabel, title, thumb }: PictureFacts) {
  const { icon, ground } = KINDS[kind] ?? KINDS.game;
  return (
    <div class="store-picture" style={{ background: ground }}>
      <Icon name={icon} />
      <span data-no-i18n>{title}</span>
      <Picture address={siteUrl(thumb)} />
      <small>{kindLabel}</small>
    </div>
  );
}

/** Stands above every view but the list. */
export function BackButton({ to, children = 'ストアにもどる' }: { to: View; children?: ComponentChildren }) {
  return (
    <div>
      <Button kind="quiet" icon="back" onPress={() => showView(to)}>
        {children}
      </Button>
    </div>
  );
}

/** Something didn't work, and it stays said. */
export function ErrorBox({ text }: { text: string }) {
  return (
    text && (
      <p class="store-error" role="alert">
        <Icon name="failed" />
        {text}
      </p>
    )
  );
}
