import { channelOf, offeredSites, SITES, SiteLogo } from '../../../account/index.ts';
import { Button } from '../../../ui/index.ts';

/** Where the streamer is live, and under which names. */
export function KnownSites({ onEdit }: { onEdit(): unknown }) {
  return (
    <div class="guide-known">
      {offeredSites.filter(channelOf).map((site) => (
        <span key={site} class="guide-known-site">
          <SiteLogo site={site} />
          {SITES[site].name}
          <span data-no-i18n>{`${site === 'tiktok' ? '@' : ''}${channelOf(site)}`}</span>
        </span>
      ))}
      <Button kind="quiet" onPress={onEdit}>
        変更・追加
      </Button>
    </div>
  );
}
