/*
 * Joins the overlay cards to the rest of the editor: it passes on what other features import and
 * registers the tab, its undo step and the pickup pane. startOverlayCards registers at once but
 * leaves the filters to a microtask, which runs after the other features' synchronous start.
 * previewHost hands over previewsSound and previewsPlay as functions, so a preview gets the state
 * of the moment it asks.
 */
import { registerTab, topTab } from '../../frame/tabs.ts';
import { registerUndo } from '../../frame/undo-keys.ts';
import { registerBesideBar } from '../looks/index.ts';
import { lastChange } from './card/last-change.ts';
import { favLoad } from './find/favourites.ts';
import { restoreFilters } from './find/filters.ts';
import { registerPane } from './find/panes.ts';
import { PickupShelf, pickupCount } from './pickup/pickup-shelf.tsx';
import { followFrames, previewsPlay, previewsSound } from './previews/switches.ts';
import { endPreviewTest, previewReports } from './previews/test-mode.ts';
import { OverlayTab } from './tab/overlay-tab.tsx';
import { followCards, shownCards } from './tab/shown-cards.ts';
import { previewSite, restoreTests } from './test-sends/send.ts';
import { winGoal } from './win-goal/win-goal.tsx';

/** The overlays that look the same in every set: how to find one, set it up and try it out. */
export { type CaptchaCard, CaptchaSettings, captchaName, captchaOffers } from './captcha.tsx';
export { overlayCard } from './card/card.ts';
export { ovBetaOn } from './card/kind-card.tsx';
export { KindIcon } from './card/kind-icon.tsx';
export { drawOf, openTemplate } from './draws/card-draw.ts';
export { SharedTemplate } from './draws/shared-template.tsx';
export { TemplateTabs } from './draws/template-tabs.tsx';
export { placeIn } from './draws/templates.ts';
export { openedPane, openOverlay, setOvCat } from './find/filters.ts';
export { registerCardButton, registerFindNote, registerPane, registerShelfLink } from './find/panes.ts';
export { ovAvail } from './offered/index.ts';
export { SoundButton } from './previews/card-preview.tsx';
export { KindPreview } from './previews/kind-preview.tsx';
export { registerResetCounts } from './rankings/ranking-totals.ts';

/** For the pages in previews: they look for these on the windows around them. */
export const previewHost = {
  __qvrPvSoundOn: previewsSound,
  __qvrPvAutoOn: previewsPlay,
  __qvrPvMode: previewReports,
  __qvrPvPlat: previewSite,
};

export function startOverlayCards(): void {
  registerTab({ name: 'overlay', label: 'オーバーレイ', view: OverlayTab, onLeave: endPreviewTest });
  // Undo is offered only while the overlay tab is on top and the changed card is shown, so the key
  // can't alter something out of sight.
  registerUndo(() => {
    // Before the first change both are undefined. A card without a kind then counts as in view,
    // but the missing record still gives null.
    const { id, record } = lastChange.value ?? {};
    // A change may be noted under the card's id or its kind's, so both are compared.
    const isInView = shownCards.value.some((card) => card.id === id || card.kind?.id === id);
    return topTab.value?.name === 'overlay' && isInView ? (record ?? null) : null;
  });
  registerPane({
    name: 'rec',
    label: 'ピックアップ',
    icon: 'sparkles',
    isAbove: true,
    view: PickupShelf,
    count: pickupCount,
  });
  registerBesideBar(winGoal);
  restoreTests();
  followFrames();
  void favLoad();
  // Once every feature has brought its pane.
  queueMicrotask(() => {
    // Goes before followCards, so that following begins with the filters already restored.
    restoreFilters();
    followCards();
  });
}
