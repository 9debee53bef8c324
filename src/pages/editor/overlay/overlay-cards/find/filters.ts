import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { OV_TG, type OverlayTrigger } from '../../../../../rules/overlay/catalogue/kinds.ts';
import { OV_SHELVES, ovShelfOf } from '../../../../../rules/overlay/catalogue/shelves.ts';
import { PLAT_ALL } from '../../../../../rules/overlay/catalogue/sites.ts';
import type { Platform } from '../../../../../rules/platforms.ts';
import { isKeyOf } from '../../../../../rules/values.ts';
import { offeredSites } from '../../../account/index.ts';
import { setTopTab } from '../../../frame/tabs.ts';
import { remember, remembered, rememberedList } from '../../../saving/browser-storage.ts';
import { ovAvail } from '../offered/index.ts';
import { endPreviewTest } from '../previews/test-mode.ts';
import { favourites, favouritesRead } from './favourites.ts';
import { createFinder, type Filters, pickOf } from './finder.ts';
import { panes } from './panes.ts';

const SHELF = 'qvr-ovcat';
const SITES = 'qvr_ov_plats';

/** Sites whose buttons the account has. */
export const siteButtons: readonly Platform[] = PLAT_ALL.filter((site) => offeredSites.includes(site));

const wanted = signal<Filters>({
  shelf: 'rank',
  trigger: null,
  words: '',
  isWithinShelf: false,
  sites: [],
  picks: {},
});
export const filters: ReadonlySignal<Filters> = wanted;
const opened = signal<string | null>(null);
/** What stands in place of the cards. */
export const openedPane: ReadonlySignal<string | null> = opened;

/** The overlay whose card is to come into view. */
export const sought = signal<string | null>(null);

export const finder = computed(() =>
  createFinder(wanted.value, {
    isOffered: ovAvail,
    favourites: favouritesRead.value ? favourites.value : undefined,
  }),
);

const change = (fields: Partial<Filters>) => {
  wanted.value = { ...wanted.peek(), ...fields };
};
const isShelf = (name: string) => name === 'fav' || OV_SHELVES.some(({ id }) => id === name);
const NO_FILTER = { trigger: null, words: '', isWithinShelf: false };

/** Names from before there were shelves. */
const FORMER: Readonly<Record<string, string>> = { home: 'gift', lottery: 'play' };

/** Opens a shelf, a pane, or all that answers to a trigger. */
export function setOvCat(name: string): void {
  const now = isKeyOf(FORMER, name) ? String(FORMER[name]) : name;
  const isPane = panes.peek().some((pane) => pane.name === now);
  endPreviewTest();
  sought.value = null;
  opened.value = isPane ? now : null;
  if (isKeyOf(OV_TG, now)) change({ ...NO_FILTER, trigger: now });
  else if (isShelf(now)) change({ ...NO_FILTER, shelf: now });
  remember(SHELF, opened.peek() ?? wanted.peek().shelf);
}

/** A press in the list of shelves: what is looked for stays, and is looked for there. */
export function openShelf(name: string): void {
  const { trigger, words } = wanted.peek();
  setOvCat(name);
  change({ trigger, words, isWithinShelf: trigger !== null || words !== '' });
}

/** Shows the card of an overlay, and where it has several kinds, this one. */
export function openOverlay(id: string): void {
  setOvCat(ovShelfOf(id)?.id ?? 'rank');
  change({ picks: { ...wanted.peek().picks, ...pickOf(id) } });
  sought.value = id;
  setTopTab('overlay');
}

export function filterByTrigger(trigger: OverlayTrigger | null): void {
  change({ trigger, isWithinShelf: false });
}

export function searchFor(words: string): void {
  change({ words: words.trim(), isWithinShelf: false });
}

export function searchAllShelves(): void {
  change({ isWithinShelf: false });
}

export function pickKind(id: string): void {
  change({ picks: { ...wanted.peek().picks, ...pickOf(id) } });
}

export function toggleSite(site: Platform): void {
  const { sites } = wanted.peek();
  const chosen = PLAT_ALL.filter((one) => (one === site ? !sites.includes(one) : sites.includes(one)));
  change({ sites: chosen });
  remember(SITES, chosen.length > 0 ? JSON.stringify(chosen) : null);
}

/** As the streamer left it. */
export function restoreFilters(): void {
  const stored = rememberedList(SITES);
  // A site without its button could never be taken out again.
  change({ sites: siteButtons.filter((site) => stored.includes(site)) });
  const last = remembered(SHELF) ?? 'rank';
  setOvCat(isShelf(last) || last === 'lottery' || panes.peek().some(({ name }) => name === last) ? last : 'rank');
}
