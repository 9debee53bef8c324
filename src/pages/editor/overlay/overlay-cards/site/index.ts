import { boot } from '../../../boot.ts';
import { place, signInFirst } from '../../../frame/place.ts';
import { registerShelfLink } from '../find/panes.ts';

/** A guest of the member site finds the effects, which need an account, where everybody has them. */
export function startGuestShelf(): void {
  if (!place.isGuest || boot.STUDIO_GAME_SEND) return;
  registerShelfLink({ label: '演出', icon: 'film', onPress: () => signInFirst('effects') });
}
