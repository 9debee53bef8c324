import { askWeb } from '../../../common/ask-web.ts';
import { asList, asRecord } from '../../../rules/values.ts';

/** Where Kick's events come from, as a customer of Pusher. Its own web page has listened elsewhere since October 2026. */
export interface PusherCreds {
  key: string;
  cluster: string;
}

const KICK = 'https://kick.com/';
const CONNECTION_API = 'https://web.kick.com/api/v1/realtime/connection';
const LOOKUP_TIMEOUT_MS = 5000;

/**
 * Kick may change its key at any time. Pusher then refuses the old one, and nothing arrives any more. Null when there
 * is no telling; never fails.
 */
export async function fetchPusherCreds(stop: AbortSignal): Promise<PusherCreds | null> {
  try {
    const answer = await askWeb(CONNECTION_API, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        accept: 'application/json',
        'x-app-platform': 'web',
        referer: KICK,
      },
      body: JSON.stringify({
        client: { id: crypto.randomUUID(), type: 'web' },
        capabilities: { accepted_providers: [{ provider: 'pusher' }] },
      }),
      signal: AbortSignal.any([stop, AbortSignal.timeout(LOOKUP_TIMEOUT_MS)]),
    });
    const { data } = asRecord(JSON.parse(answer));
    const connection = asList(asRecord(data).connections)
      .map(asRecord)
      .find(({ provider }) => provider === 'pusher');
    const { app_key: key, cluster } = asRecord(connection?.credentials);
    // Both become part of an address.
    const isUsable = isLike(/^[0-9a-f]{10,40}$/, key) && isLike(/^[a-z0-9-]{1,20}$/, cluster);
    return isUsable ? { key, cluster } : null;
  } catch {
    return null;
  }
}

export function pusherUrl({ key, cluster }: PusherCreds): string {
  return `wss://ws-${cluster}.pusher.com/app/${key}?protocol=7&client=js&version=8.4.0&flash=false`;
}

function isLike(pattern: RegExp, value: unknown): value is string {
  return typeof value === 'string' && pattern.test(value);
}
