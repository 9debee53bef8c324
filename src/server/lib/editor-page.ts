import type { BootSettings } from '../../rules/editor/page.ts';
import { readPage } from './page.ts';

/** The editor for one account. Some of its scripts bring what not every account has. */
export function readEditor(programDir: string, boot: BootSettings, scripts = ''): string {
  return readPage(programDir, 'editor.html', { ...boot }, scripts).replace(
    /<script [^>]*data-feature="(\w+)".*\n/g,
    (script, setting: keyof BootSettings) => (boot[setting] ? script : ''),
  );
}

/** The boot settings that say what an account has, by the names that the member site gives its features. */
export function featureSettings(has: (feature: string) => boolean) {
  return {
    STUDIO_ALT_PLATFORM: has('youtube'),
    STUDIO_KICK: has('kick'),
    STUDIO_TWITCH: has('twitch'),
    STUDIO_GAME_SEND: has('effects'),
    STUDIO_PAVLOK: has('pavlok'),
    STUDIO_MOBILE_TAB: has('mobileTab'),
    STUDIO_ALT_STAGE: has('cam'),
    STUDIO_PARTNER: has('partner'),
    STUDIO_PARTNER_ENTRY: has('partnerEntry'),
  };
}
