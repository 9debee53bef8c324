import { PLAT_ALL } from '../../../rules/overlay/catalogue/sites.ts';
import type { Platform } from '../../../rules/platforms.ts';
import { Icon } from '../ui/index.ts';
import { SITES } from './sites.ts';

interface SiteRowProps {
  usable: readonly Platform[];
  /** Why the others can't be used, where there is more to say. */
  whyNot?(site: Platform): string | null;
}

/** On which sites something works: all logos, dimmed where it doesn't. */
export function SiteRow({ usable, whyNot }: SiteRowProps) {
  return (
    <span class="site-row">
      {PLAT_ALL.map((site) => {
        const { name } = SITES[site];
        const isUsable = usable.includes(site);
        const reason = (!isUsable && whyNot?.(site)) || '';
        const label = reason.startsWith(name) ? reason : `${name} ${isUsable ? '✓' : '✕'}`;
        return (
          <span
            key={site}
            role="img"
            class={isUsable ? undefined : 'site-unusable'}
            title={reason || label}
            aria-label={label}
            tabIndex={reason ? 0 : undefined}
          >
            <SiteLogo site={site} />
          </span>
        );
      })}
    </span>
  );
}

/** In its own colour. Whoever shows it says whose it is. */
export function SiteLogo({ site }: { site: Platform }) {
  const { logo, colour } = SITES[site];
  return (
    <span class="site-logo" style={{ color: colour }}>
      <Icon name={logo} />
    </span>
  );
}
