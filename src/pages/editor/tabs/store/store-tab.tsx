import { ListView } from './buying/list-view.tsx';
import { OwnedView } from './buying/owned-view.tsx';
import { view } from './place.ts';
import { ProfileView } from './profile/profile-view.tsx';
import { SellView } from './seller/sell-view.tsx';

const VIEWS = { list: ListView, owned: OwnedView, sell: SellView, profile: ProfileView };

/** Overlays and games that others have made, and a place to sell one's own. */
export function StoreTab() {
  const View = VIEWS[view.value];
  return (
    <div class="store">
      <View />
    </div>
  );
}
