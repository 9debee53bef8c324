import { normalizeSetSettings } from '../../../rules/overlay/overlay-settings.ts';
import { clamp, numberOr } from '../../../rules/values.ts';
import type { GiftListSettings } from '../shared/page-faces.ts';
import { state } from './state.ts';

/** For hosts that leave settings out. Our own server sends all of them. */
export const DEFAULTS = normalizeSetSettings({});

export type Settings = ReturnType<typeof withDefaults>;

export function withDefaults(settings: GiftListSettings | null | undefined) {
  const given = Object.entries(settings ?? {}).filter(([, value]) => value != null);
  return { ...DEFAULTS, ...(Object.fromEntries(given) as GiftListSettings) };
}

/** Those that the list is drawn with. */
export function settingsInForce(data = state.lastData): Settings {
  return withDefaults(state.liveSettings ?? data?.settings);
}

/** A setting within its limits. What is no number reads as `otherwise`. */
export function limited(value: unknown, min: number, max: number, otherwise = 0): number {
  return clamp(numberOr(value, otherwise), min, max);
}
