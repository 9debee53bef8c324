import type { WebSlots } from '../../../rules/editor/sets.ts';
import type { OverlayProfile } from '../../../rules/records.ts';
import { cutText, textOf } from '../../../rules/text.ts';
import { translated } from '../../lib/translated.ts';
import type { Services } from '../../services.ts';
import { Refusal, type Routes } from '../route.ts';
import type { Slots } from '../slots.ts';

const LONGEST_NAME = 60;
/** How a set's gift list and smart bar look. The set has several such profiles, and the stream shows one of them. */
export function lookRoutes(services: Pick<Services, 'config' | 'db' | 'overlayData'>, slots: Slots): Routes {
  const { db, overlayData } = services;
  const newName = (slot: number) => translated(services.config, 'プロファイル{num}', { num: slot + 1 });
  /** What a set without profiles shows, and what the page gets when the site doesn't answer. */
  const oneSlot = () => ({ slots: [{ slot: 0, name: newName(0), isStreamSlot: true }], streamSlot: 0, limit: 5 });
  const streamed = (setId: number | null) => (setId === null ? null : overlayData.resolveOverlayProfile(setId));

  /** The one that a change is for: never another one in its place. */
  function profileAt(setId: number | null, slot: unknown): OverlayProfile {
    const profile = slot === undefined ? streamed(setId) : setId !== null && slots.findProfile(setId, slot);
    if (profile) return profile;
    throw new Refusal(409, { error: 'no profile', message: 'この端末にこのセットの枠がまだありません' });
  }

  return {
    'GET /api/web/overlay-settings': {
      set: 'told',
      failed: { settings: {}, error: 'overlay-settings unreachable' },
      local({ setId, query }) {
        const profile = (setId !== null && slots.findProfile(setId, query.slot)) || streamed(setId);
        return { settings: profile?.settings ?? db.normalizeOverlaySettings({}) };
      },
    },
    'POST /api/web/overlay-settings': {
      set: 'told',
      pull: 'slot-write',
      local({ setId, body }) {
        const { id, name, ...profile } = profileAt(setId, body.slot);
        db.updateOverlayProfile(id, profile.setId, name, body.settings);
        return { settings: db.getOverlayProfileById(id)?.settings, success: true };
      },
    },

    'GET /api/web/slots': {
      set: 'told',
      failed: { ...oneSlot(), error: 'slots unreachable' },
      local({ setId }): WebSlots {
        const profiles = setId === null ? [] : db.getOverlayProfiles(setId);
        if (profiles.length === 0) return oneSlot();
        const streamSlot = profiles.findIndex(({ id }) => id === streamed(setId)?.id);
        return {
          slots: profiles.map(({ name }, slot) => ({
            slot,
            name: name || newName(slot),
            isStreamSlot: slot === streamSlot,
          })),
          streamSlot,
          limit: db.OVERLAY_PROFILE_LIMIT,
        };
      },
    },
    'POST /api/web/slots': {
      set: 'told',
      pull: 'slot-create',
      inLanguage: true,
      local({ setId }) {
        if (setId === null) throw new Refusal(409, { error: 'no set', message: 'セットが見つかりません' });
        const slot = db.countOverlayProfiles(setId);
        if (db.createOverlayProfile(setId, newName(slot), {}) !== null) return { success: true, slot };
        const message = `プロファイルは最大${db.OVERLAY_PROFILE_LIMIT}枠までです`;
        throw new Refusal(400, { error: 'limit', message });
      },
    },
    'POST /api/web/slots/name': {
      set: 'told',
      pull: 'slot-rename',
      local({ setId, body }) {
        const { id, settings, ...profile } = profileAt(setId, body.slot);
        db.updateOverlayProfile(id, profile.setId, cutText(textOf(body.name ?? ''), LONGEST_NAME), settings);
        return { success: true };
      },
    },
    'POST /api/web/slots/stream': {
      set: 'told',
      pull: 'slot-stream',
      local({ setId, body }) {
        const profile = profileAt(setId, body.slot);
        db.setActiveOverlayProfileId(profile.setId, profile.id);
        return { success: true };
      },
    },
    'DELETE /api/web/slots/:slot': {
      set: 'told',
      pull: 'slot-delete',
      local({ setId, params }) {
        const profile = profileAt(setId, params.slot);
        const wasStreamed = streamed(setId)?.id === profile.id;
        db.deleteOverlayProfile(profile.id, profile.setId);
        if (wasStreamed) db.setActiveOverlayProfileId(profile.setId, streamed(setId)?.id ?? null);
        return { success: true };
      },
    },
  };
}
