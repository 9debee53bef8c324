import { PLAT_ALL } from '../../../../rules/overlay/catalogue/sites.ts';
import type { Platform } from '../../../../rules/platforms.ts';
import { SITES, SiteLogo } from '../../account/index.ts';
import { Chip } from '../../ui/index.ts';

interface SiteChipsProps {
  chosen: readonly Platform[];
  onChange(chosen: Platform[]): unknown;
}

/** The sites of lives, of which any number can be chosen. */
export function SiteChips({ chosen, onChange }: SiteChipsProps) {
  return (
    <div class="store-chips">
      {PLAT_ALL.map((site) => {
        const isChosen = chosen.includes(site);
        return (
          <Chip
            key={site}
            chosen={isChosen}
            onPress={() => onChange(isChosen ? chosen.filter((one) => one !== site) : [...chosen, site])}
          >
            <SiteLogo site={site} />
            {SITES[site].name}
          </Chip>
        );
      })}
    </div>
  );
}
