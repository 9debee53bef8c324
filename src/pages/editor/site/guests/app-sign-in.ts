import { showRing } from '../../frame/other-account.ts';
import { ask } from '../../saving/request.ts';
import { endSaves } from '../../saving/save-gate.ts';
import { appAlert } from '../../ui/index.ts';
import { callPhone } from '../phone-app/index.ts';

/**
 * In the phone's app the ways in are the phone's own windows: Google, Discord and Apple let nobody sign in on a page that
 * an app shows.
 */

type Provider = 'google' | 'discord' | 'apple';

interface PhoneAnswer {
  ok: boolean;
  /** "cancel": the streamer has thought better of it. */
  error?: string;
  /** What Apple says of who signs in. */
  identityToken?: string;
  authorizationCode?: string;
  givenName?: string;
  familyName?: string;
}

/** The phone's window is there by then, or it never came. */
const LEAVING_MS = 15_000;
/** A mail address needs no window of the phone. */
const WAYS = /^\/auth\/(?:(google|discord|apple)|(google)\/web)$/;

let isBusy = false;

/** Whichever page or panel the link stands in. `ask` shows all the ways in. */
export function takeSignInLinks(showWays: () => void): void {
  document.addEventListener(
    'click',
    (event) => {
      const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
      const way = link && WAYS.exec(link.pathname);
      if (!way) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const provider = (way[1] ?? way[2]) as Provider;
      if (provider === 'google' && !link.closest('.guest')) showWays();
      else void signInWithPhone(provider, link);
    },
    true,
  );
}

/** `link`: what was pressed. A ring turns in it until the phone's window stands in front. */
export async function signInWithPhone(provider: Provider, link?: HTMLElement): Promise<void> {
  if (isBusy) return;
  isBusy = true;
  const hideRing = link && showRing(link);
  const end = () => {
    isBusy = false;
    hideRing?.();
  };

  await endSaves();
  const { ok, error } = await (provider === 'apple' ? signInWithApple() : callApp('login', { provider }));
  if (ok) {
    // With Apple the page is on its way elsewhere. Else the app sends it there, when its window has closed.
    if (provider !== 'apple') setTimeout(end, LEAVING_MS);
    return;
  }
  end();
  if (error !== 'cancel') void appAlert('ログインできませんでした。時間をおいてもう一度お試しください。');
}

async function signInWithApple(): Promise<PhoneAnswer> {
  const asked = await ask<{ nonce?: string }>('GET', '/auth/mobile/apple/nonce', { isFresh: true });
  const nonce = asked.ok && asked.data.nonce;
  if (!nonce) return { ok: false };
  const answer = await callApp('appleSignIn', { nonce });
  if (!answer.ok) return answer;
  const { identityToken, authorizationCode = '', givenName = '', familyName = '' } = answer;
  const body = { identityToken, authorizationCode, givenName, familyName };
  const signedIn = await ask<{ ok?: boolean; to?: string }>('POST', '/auth/mobile/apple', { body });
  if (!signedIn.ok || signedIn.data.ok !== true) return { ok: false };
  location.assign(signedIn.data.to || '/m');
  return { ok: true };
}

async function callApp(method: string, options: object): Promise<PhoneAnswer> {
  try {
    return await callPhone<PhoneAnswer>('QVRApp', method, options);
  } catch {
    return { ok: false, error: 'bridge' };
  }
}
