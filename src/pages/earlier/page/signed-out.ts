import { onServerEvent } from '../../editor/frame/server-events.ts';

/** Without a sign-in nothing on these pages works. A server that has started anew knows them at their second try. */
export function leaveSignedOut(): void {
  let refusals = 0;
  onServerEvent('connect', () => {
    refusals = 0;
  });
  onServerEvent('connect_error', ({ message }: Error) => {
    if (message === 'Authentication required' && ++refusals > 1) location.href = '/';
  });
}
