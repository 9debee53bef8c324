import { registerHomeView } from '../../tabs/home/index.ts';
import { registerProfilePlace } from '../../tabs/store/index.ts';
import { ptLoad, ptOn, ptOpenProfile, ptProfDone, showPartner } from './partner.ts';
import { PartnerView } from './partner-view.tsx';

/** Where a creator keeps the profile that buyers see, and begins to sell. */
export function startPartner(): void {
  const isSentHere = takeFromAddress();
  if (!ptOn()) return;
  registerHomeView({
    name: 'partner',
    label: 'パートナー',
    icon: 'users',
    text: '作った物を、ほかの配信者に使ってもらう場所です。',
    view: PartnerView,
    onShow: ptLoad,
  });
  registerProfilePlace({ open: ptOpenProfile, close: ptProfDone });
  // By then the page has chosen where it begins.
  if (isSentHere) document.addEventListener('DOMContentLoaded', showPartner);
}

/** The site's own pages for partners lead here. A reload isn't sent again. */
function takeFromAddress(): boolean {
  const address = new URL(location.href);
  if (address.searchParams.get('home') !== 'partner') return false;
  address.searchParams.delete('home');
  history.replaceState(history.state, '', address);
  return true;
}
