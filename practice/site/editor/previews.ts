/*
 * Answers the overlay address with a page that has its data built in and is told not to poll. The
 * handler picks the set, shownSet gathers its look and its enabled rules, and shownRule adds gift
 * and flag to each of them. All of it is read from the store on each request, so an edit shows on
 * the next load.
 */
import { join } from 'node:path';
import type { Router } from 'express';
import type { OverlayAction, OverlayPayload } from '../../../src/rules/overlay/overlay-payload.ts';
import { normalizeSetSettings } from '../../../src/rules/overlay/overlay-settings.ts';
import { readPage } from '../../../src/server/lib/page.ts';
import { overlayPageFile } from '../../../src/server/overlay/overlay-page.ts';
import { picturePath, TIKTOK_GIFTS } from '../../gifts.ts';
import { isForGuest } from '../data/asking.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';
import { TOKEN } from '../overlays/overlay-pages.ts';
import { ruleOf } from '../sets/rules.ts';

const ROOT = join(import.meta.dirname, '..', '..', '..');

/**
 * Gift list and smart bar as the editor frames them: those of the set that is worked on, and not of the one on stream. A
 * guest has no others.
 */
export function mountPreviews(open: Router, data: StreamerData): void {
  open.get(`/o/${TOKEN}`, ({ query: { preview, view, set = data.account('open_set').id, slot } }, response, next) => {
    // Whatever is neither a preview nor asked by a guest, and any other view, goes on to the next
    // handler of the same address.
    if (!(preview || isForGuest()) || (view !== undefined && view !== 'gift' && view !== 'smart-bar')) return next();
    // The phone works on none.
    const row = data.rows('sets').find(({ id }) => set === undefined || String(id) === String(set));
    // Without a set there is no boot data, and the page is still sent.
    const globals = { __OVERLAY_NO_AUTOPOLL: true, __OVERLAY_BOOT: row && shownSet(data, row, slot) };
    response.set('cache-control', 'no-store').send(readPage(ROOT, overlayPageFile(view), globals));
  });
}

function shownSet(data: StreamerData, set: SiteRow, slot: unknown): OverlayPayload {
  const slots = data.rows('overlay_settings').filter(({ set_id }) => set_id === set.id);
  // The slot asked for comes first, then the set's active one, then 0. If the set has no such
  // slot, its first row is taken.
  const look = slots.find((one) => String(one.slot) === String(slot ?? set.active_overlay_slot ?? 0)) ?? slots[0];
  // filter makes a new array, so sorting it leaves the store's order alone. The metrics are fixed
  // starting values.
  return {
    setId: Number(set.id),
    setName: String(set.name),
    settings: normalizeSetSettings(look?.settings),
    actions: data
      .rows('actions')
      .filter(({ set_id, enabled }) => set_id === set.id && enabled)
      .sort((a, b) => Number(a.sort_order) - Number(b.sort_order))
      .map((row) => shownRule(data, row)),
    metrics: { 'tiktok.uptimeSec': 0, winCurrent: 0, goalCurrent: null },
    giftMultiplier: null,
  };
}

function shownRule(data: StreamerData, row: SiteRow): OverlayAction {
  const { name, triggerType, triggerData, image, flagId, listHidden } = ruleOf(row);
  // A gift that the TikTok list doesn't have gives null for name, picture and coins, and the rule
  // is still shown.
  const gift = triggerType === 'gift' ? TIKTOK_GIFTS.find((one) => one.name === triggerData.giftName) : undefined;
  // rows leaves out removed flags. A rule that still names one gets null in all four flag fields.
  const flag = data.rows('flags').find(({ id }) => id === flagId);
  return {
    name,
    triggerType,
    giftName: gift?.name ?? null,
    giftImg: gift ? picturePath(gift.picture) : null,
    coins: gift?.coins ?? null,
    actionImage: image,
    flagId: flag ? flagId : null,
    flagName: flag ? String(flag.name) : null,
    flagColor: flag ? String(flag.color) : null,
    flagSort: flag ? Number(flag.sort_order) : null,
    mode: triggerData.mode ?? null,
    count: triggerData.count ?? null,
    keyword: triggerData.keyword ?? null,
    triggerData,
    ...(listHidden && { listHidden }),
  };
}
