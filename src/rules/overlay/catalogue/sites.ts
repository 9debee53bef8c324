import type { Platform } from '../../platforms.ts';
import { isKeyOf } from '../../values.ts';
import type { OverlayTrigger } from './kinds.ts';
import { OV_STATIC, ovById } from './shelves.ts';

/** Where an overlay works, and why not elsewhere. */

/** In the order in which overlays name them. */
export const PLAT_ALL: readonly Platform[] = ['tiktok', 'youtube', 'twitch', 'kick'];

/** Which sites tell of it. YouTube says how many likes there are, but not whose. */
const PLAT_OF_TG: Readonly<Record<OverlayTrigger, readonly Platform[]>> = {
  gift: PLAT_ALL,
  comment: PLAT_ALL,
  subscribe: PLAT_ALL,
  follow: ['tiktok', 'kick'],
  like: ['tiktok', 'youtube'],
};

/** For what no other site has, whatever sets it in motion. */
const TIKTOK_ONLY: Readonly<Record<string, string>> = {
  likeranking: 'likewho',
  'kit-like-ranking': 'likewho',
  battle: 'battle',
  'battle-mist': 'battle',
  gallery: 'gallery',
};

const PLAT_WHY: Readonly<Record<string, string>> = {
  'like:twitch': 'Twitch にはいいねが無いので使えません',
  'like:kick': 'Kick にはいいねが無いので使えません',
  'follow:youtube': 'YouTube はフォローが届かないので使えません',
  'follow:twitch': 'Twitch はフォローが届かないので使えません',
  'like+follow:twitch': 'Twitch にはいいねが無く、フォローも届かないので使えません',
  'likewho:youtube': 'YouTube はいいねの数しか届かず、誰が押したか分からないので使えません',
  battle: 'バトルは TikTok だけの機能です',
  gallery: 'ギフトギャラリーは TikTok だけの機能です',
};

export function ovTriggers(id: string): readonly OverlayTrigger[] {
  return isKeyOf(OV_STATIC, id) ? OV_STATIC[id].triggers : (ovById(id)?.triggers ?? []);
}

export function ovPlats(id: string): readonly Platform[] {
  if (isKeyOf(TIKTOK_ONLY, id)) return ['tiktok'];
  const triggers = ovTriggers(id);
  if (triggers.length === 0) return PLAT_ALL;
  return PLAT_ALL.filter((site) => triggers.some((trigger) => PLAT_OF_TG[trigger].includes(site)));
}

/** For a site where it doesn't work. Empty when there is nothing to say. */
export function ovPlatWhy(id: string, site: Platform): string {
  const reason = TIKTOK_ONLY[id];
  const triggers = reason === 'likewho' ? ['like'] : ovTriggers(id);
  const all = [...triggers].sort().reverse().join('+');
  const keys = [reason, `${reason}:${site}`, `${all}:${site}`, `${triggers[0]}:${site}`];
  return keys.map((key) => PLAT_WHY[key ?? '']).find(Boolean) ?? '';
}
