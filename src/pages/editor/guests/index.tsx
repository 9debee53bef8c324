import { render } from 'preact';
import { registerSignIn } from '../frame/place.ts';
import { SignInPrompt } from './sign-in-prompt.tsx';

/** Visitors of the member site who haven't signed in: they may touch everything, and are asked when they need an account. */
export function startGuests(): void {
  const box = document.createElement('div');
  const close = () => {
    render(null, box);
    box.remove();
  };
  registerSignIn((reason) => {
    document.body.append(box);
    render(<SignInPrompt reason={reason} onClose={close} />, box);
  });
}
