import { signal } from '@preact/signals';
import { boot } from '../../boot.ts';
import { place } from '../../frame/place.ts';
import { setTopTab } from '../../frame/tabs.ts';
import { ask } from '../../saving/request.ts';
import { createStore } from '../../saving/store.ts';
import { setHomeView } from '../../tabs/home/index.ts';
import { beginProfile, readSeller } from '../../tabs/store/index.ts';

/** The site decides who is a partner. Its app for the iPhone sells nothing. */
export const ptOn = () => boot.STUDIO_PARTNER_IN === true && !place.inPhoneApp;

/** That there is such a record is all that the page needs to know. */
const membership = createStore<object>(() => ask('GET', '/api/web/partner'));
export const membershipState = membership.state;
export const isKnown = () => membership.value.value !== null;

/** An open form stays open until its profile is saved, also while the streamer is elsewhere. */
export const isEditing = signal(false);

export function ptLoad(): void {
  void membership.read();
  void readSeller();
}

export function ptOpenProfile(): void {
  isEditing.value = true;
  showPartner();
}

export function ptProfDone(): void {
  isEditing.value = false;
}

export function editProfile(on: boolean): void {
  beginProfile('partner');
  isEditing.value = on;
}

export function showPartner(): void {
  setTopTab('home');
  setHomeView('partner');
}
