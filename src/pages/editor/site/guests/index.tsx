import { render } from 'preact';
import { place, registerSignIn, type SignInReason } from '../../frame/place.ts';
import { signInWithPhone, takeSignInLinks } from './app-sign-in.ts';
import { SignInPrompt } from './sign-in-prompt.tsx';

export { SignInWays } from './sign-in-ways.tsx';

/** Visitors of the member site who haven't signed in: they may touch everything, and are asked when they need an account. */
export function startGuests(): void {
  const box = document.createElement('div');
  const close = () => {
    render(null, box);
    box.remove();
  };
  const askGuest = (reason: SignInReason) => {
    // Moved, it would no longer lie over the page.
    if (!box.isConnected) document.body.append(box);
    render(<SignInPrompt reason={reason} onClose={close} />, box);
  };
  registerSignIn(askGuest);
  // The site's other scripts call them by these names.
  Object.assign(window, { __qvrGuestLogin: askGuest, __qvrIosLogin: signInWithPhone });
  if (place.inPhoneApp) takeSignInLinks(() => askGuest('login'));
}
