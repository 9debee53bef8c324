import { guard } from '../../lib/guard.ts';
import type { Services } from '../../services.ts';

/** Shows the account's pages whether it is live. `reason`: who ended it, the streamer or something else. */
export type EmitStatus = (
  username: string,
  status: 'connected' | 'disconnected',
  reason?: 'manual' | 'unexpected',
) => void;

export function createLiveStatus(services: Pick<Services, 'connections' | 'db' | 'log' | 'realtime'>): EmitStatus {
  return (username, status, reason) =>
    guard(services.log, 'ui', () => {
      const streamerId = services.db.getUser(username)?.streamerId;
      if (!streamerId) return;
      const setId = status === 'connected' ? (services.connections.connections.get(username)?.setId ?? null) : null;
      services.realtime.send(`streamer:${streamerId}`, 'statusUpdate', {
        username,
        status,
        ...(reason && { reason }),
        setId,
      });
    });
}
