import { onServerEvent } from '../../editor/frame/server-events.ts';

/** Without a sign-in nothing on these pages works. */
export function leaveSignedOut(): void {
  onServerEvent('connect_error', ({ message }: Error) => {
    if (message === 'Authentication required') location.href = '/';
  });
}
