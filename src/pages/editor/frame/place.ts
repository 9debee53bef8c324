import { signal } from '@preact/signals';
import type { Platform } from '../../../rules/platforms.ts';
import { ANDROID_APP } from '../../../rules/release-names.ts';
import { boot } from '../boot.ts';
import { rememberedHere, rememberHere } from '../saving/browser-storage.ts';

interface Place {
  /** On the streamer's own machine, beside the game servers and devices. Else at the member site, in any browser. */
  inProgram: boolean;
  /** On the site's phone page, which has a frame of its own. A narrow window alone is no phone. */
  onPhone: boolean;
  /** The maker's app for the iPhone shows it. */
  inPhoneApp: boolean;
  /** The one for Android does, which a store has looked through. */
  inStoreApp: boolean;
  /** Looks around at the site, and hasn't signed in. */
  isGuest: boolean;
}

/** Where this page runs. Fixed when it loads. */
export const place: Readonly<Place> = {
  inProgram: boot.__IS_APP === true,
  onPhone: globalThis.document?.documentElement.classList.contains('qvm') ?? false,
  inPhoneApp: navigator.userAgent.includes('PlumivoApp'),
  inStoreApp: isInStoreApp(),
  isGuest: boot.STUDIO_GUEST === true,
};

/** Only the first page hears of it, by its address or by who opened it, and it holds for the window's whole life. */
function isInStoreApp(): boolean {
  const NAME = 'qvr_app';
  const isNamed = new URLSearchParams(globalThis.location?.search).get(NAME) === 'android';
  const isFirst = isNamed || `${globalThis.document?.referrer}/`.startsWith(`android-app://${ANDROID_APP}/`);
  if (isFirst) rememberHere(NAME, 'android');
  return isFirst || rememberedHere(NAME) === 'android';
}

/**
 * An overlay's page as the editor frames it. `query` says which, and how: "?view=smart-bar&preview=1". Empty for whoever
 * has no overlays at the member site.
 */
export function previewAddress(query: string): string {
  return boot.STUDIO_OT ? `/o/${boot.STUDIO_OT}${query}` : '';
}

/** What a guest has pressed that needs an account: a site to connect, or one of these. */
export type SignInReason = Platform | 'store' | 'vote' | 'login' | 'tts' | 'app' | 'effects' | 'live' | 'cam';

const askGuest = signal<((reason: SignInReason) => void) | null>(null);

/** For the member site's page: the program knows no guests. */
export function registerSignIn(ask: (reason: SignInReason) => void): void {
  askGuest.value = ask;
}

/** True: a guest is being asked to sign in, and the press ends here. */
export function signInFirst(reason: SignInReason): boolean {
  if (place.isGuest) askGuest.peek()?.(reason);
  return place.isGuest;
}
