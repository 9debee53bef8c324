import { effect } from '@preact/signals';
import { registerTab, setTopTab, shownView, type Tab, topTab } from '../../frame/tabs.ts';
import { registerFindNote, registerShelfLink } from '../../overlay/overlay-cards/index.ts';
import { remember, remembered } from '../../saving/browser-storage.ts';
import { pcToast } from '../../ui/index.ts';
import { FindNote } from './buying/find-note.tsx';
import { followPayments } from './buying/getting.ts';
import { ensureStore, openStore, showView, view } from './place.ts';
import { ownedCount, readStore, storeIsThere } from './store-list.ts';
import { StoreTab } from './store-tab.tsx';

/** Creators, for the member site's own place for them. */
export { CreatorIcon, CreatorLinks } from './parts.tsx';
export { openStore } from './place.ts';
export { beginProfile, openedFrom, registerProfilePlace } from './profile/profile.ts';
export { ProfileForm } from './profile/profile-view.tsx';
export { mine, mineState, readSeller } from './store-list.ts';

/** "1" when the streamer was last in the store. */
const LAST = 'qvr-store-last';

/**
 * The member site says who sees the store. To others there is none. `lastPlace`: where the program has begun, in place of
 * the store if the streamer was last there.
 */
export async function startStore(lastPlace: Tab | null): Promise<void> {
  const isUntouched = watchForPresses();
  const begun = shownView.peek();
  await readStore();
  await storeIsThere();
  registerTab({ name: 'store', label: 'ストア', isBeta: true, view: StoreTab, place: view, onShow: ensureStore });
  registerShelfLink({ label: '手に入れた物', icon: 'bag', count: ownedCount, onPress: () => openStore('owned') });
  registerFindNote(FindNote);
  followPayments();

  const wantsToSell = isSentToSell();
  if (wantsToSell) showView('sell');
  // Whoever has begun to do something isn't taken away from it.
  const returns = remembered(LAST) === '1' && lastPlace !== null && shownView.peek() === begun;
  if (isUntouched() && (wantsToSell || returns)) setTopTab('store');
  effect(() => remember(LAST, topTab.value?.name === 'store' ? '1' : '0'));
}

function watchForPresses(): () => boolean {
  let isUntouched = true;
  for (const name of ['pointerdown', 'keydown']) {
    addEventListener(
      name,
      () => {
        isUntouched = false;
      },
      { capture: true, once: true },
    );
  }
  return () => isUntouched;
}

/** The member site leads here to sell a work, and back from the registration of a bank account. */
function isSentToSell(): boolean {
  const address = new URL(location.href);
  if (address.searchParams.get('store') !== 'sell') return false;
  const hasFailed = address.searchParams.get('err') === '1';
  // A reload isn't sent again.
  for (const name of ['store', 'err']) address.searchParams.delete(name);
  history.replaceState(history.state, '', address);
  if (hasFailed) pcToast('口座の登録の画面を開けませんでした。少し待ってからもう一度押してください');
  return true;
}
