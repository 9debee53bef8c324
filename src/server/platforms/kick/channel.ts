import { askWeb, HttpRefusal } from '../../../common/ask-web.ts';
import { kickNameOf } from '../../../rules/live/channel-name.ts';
import { textOf } from '../../../rules/text.ts';
import { asRecord, numberOr } from '../../../rules/values.ts';
import { parsed } from '../parsed.ts';
import { KickError } from './failure.ts';

/** A channel's rooms, by which its events are read. Neither number is the broadcaster's id of the official API. */
export interface ChannelRooms {
  /** Gifts arrive here. */
  channelId: number;
  /** Comments arrive here. */
  chatroomId: number;
  broadcasterId: number | null;
  slug: string;
}

const CHANNEL_API = 'https://kick.com/api/v2/channels/';
const LOOKUP_TIMEOUT_MS = 12_000;

/** The channel's name from whatever a streamer types or pastes. Empty when it can't be one. */
export function normalizeSlug(input: unknown): string {
  return kickNameOf(textOf(input ?? ''));
}

/** Kick refuses this to home connections, so the member site asks and hands the numbers on. */
export async function fetchRooms(input: string, { timeoutMs = LOOKUP_TIMEOUT_MS } = {}): Promise<ChannelRooms> {
  const slug = slugOf(input);
  // No header that makes it look like a browser: Kick refuses those from a server.
  const answer = await askWeb(CHANNEL_API + slug, { signal: AbortSignal.timeout(timeoutMs) }).catch((error) => {
    throw failure(error);
  });
  const channel = asRecord(parsed(answer));
  const channelId = numberOr(channel.id, 0);
  const chatroomId = numberOr(asRecord(channel.chatroom).id, 0);
  if (!channelId || !chatroomId) {
    throw new KickError('KICK_NO_ROOMS', 'Kick の返事に必要な番号が入っていませんでした');
  }
  return { channelId, chatroomId, broadcasterId: numberOr(channel.user_id, 0) || null, slug };
}

/** The name, or a failure when it can't be one. */
export function slugOf(input: string): string {
  const slug = normalizeSlug(input);
  if (!slug) throw new KickError('KICK_BAD_SLUG', 'チャンネル名の形が正しくありません');
  return slug;
}

function failure(cause: unknown): KickError {
  if (!(cause instanceof HttpRefusal)) {
    return new KickError('KICK_FETCH_FAILED', 'Kick に問い合わせできませんでした（通信が届かない）', { cause });
  }
  const { status } = cause;
  if (status === 404) {
    return new KickError('KICK_NOT_FOUND', 'そのチャンネルが見つかりません（名前が違うかもしれません）');
  }
  if (status === 403) {
    return new KickError(
      'KICK_BLOCKED',
      'Kick に拒否されました（この場所からは番号を調べられません。サイト側で調べてください）',
    );
  }
  return new KickError(`KICK_HTTP_${status}`, `Kick から予期しない返事が来ました（HTTP ${status}）`);
}
