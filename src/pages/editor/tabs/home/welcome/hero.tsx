import type { ComponentChildren } from 'preact';
import { PLAT_ALL } from '../../../../../rules/overlay/catalogue/sites.ts';
import { SITES, SiteLogo } from '../../../account/index.ts';
import { PhoneApp } from './phone-app.tsx';

/** Where the program is, and what for. `beside`: in place of the app for phones. */
export function Hero({ beside = <PhoneApp /> }: { beside?: ComponentChildren }) {
  return (
    <header class="hero">
      <div>
        <h1>ようこそ、Plumivoへ</h1>
        <p>ギフトやいいねに合わせて動く演出を、かんたんに作れます。</p>
        <ul class="hero-sites">
          {PLAT_ALL.map((site) => (
            <li key={site} data-no-i18n>
              <SiteLogo site={site} />
              {SITES[site].name}
            </li>
          ))}
        </ul>
      </div>
      {beside}
    </header>
  );
}
