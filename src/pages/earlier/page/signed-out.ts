import { onServerEvent } from '../../editor/frame/server-events.ts';
import { onSignedOut } from '../../editor/saving/request.ts';

/** Without a sign-in nothing on these pages works. A server that has started anew knows them at their second try. */
export function leaveSignedOut(): void {
  const leave = () => {
    location.href = '/';
  };
  onSignedOut(leave);
  let refusals = 0;
  onServerEvent('connect', () => {
    refusals = 0;
  });
  onServerEvent('connect_error', ({ message }) => {
    if (message === 'Authentication required' && ++refusals > 1) leave();
  });
}
