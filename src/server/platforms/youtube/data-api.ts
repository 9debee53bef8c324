import { askWeb, HttpRefusal } from '../../../common/ask-web.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { parsed } from '../parsed.ts';

/**
 * The YouTube Data API, asked with the streamer's own key: each key has a daily quota. A search costs a hundred times as
 * much as anything else.
 */

const API = 'https://www.googleapis.com/youtube/v3';

/**
 * How often the Data API is asked. `hoursPerDay`: how long a streamer can be live before the day's quota is used up.
 * YouTube refuses whoever asks faster.
 */
export const INTERVALS = {
  fast: { ms: 2000, label: '速い（2秒）', hoursPerDay: 5.7 },
  normal: { ms: 5000, label: 'ふつう（5秒）', hoursPerDay: 13 },
  long: { ms: 10_000, label: '長時間（10秒）', hoursPerDay: 27 },
} as const;

export const DEFAULT_INTERVAL = 'fast';

/** A name that doesn't exist gives the default. */
export function intervalOf(name = ''): { ms: number; label: string; hoursPerDay: number } {
  return Object.hasOwn(INTERVALS, name) ? INTERVALS[name as keyof typeof INTERVALS] : INTERVALS[DEFAULT_INTERVAL];
}

type Answer = Readonly<Record<string, unknown>>;

export class ApiFailure extends Error {
  readonly status: number;
  /** YouTube's word for it, such as "quotaExceeded". */
  readonly reason: string;
  constructor({ status, message, text }: HttpRefusal) {
    const said = asRecord(asRecord(parsed(text)).error);
    super(textOr(said.message) || message);
    this.status = status;
    this.reason = textOr(asRecord(asList(said.errors)[0]).reason);
  }
}

export async function call(
  key: string,
  path: string,
  asked: Record<string, string>,
  signal?: AbortSignal,
): Promise<Answer> {
  const query = new URLSearchParams({ key, ...asked });
  const text = await askWeb(`${API}/${path}?${query}`, signal && { signal }).catch((error) => {
    throw error instanceof HttpRefusal ? new ApiFailure(error) : error;
  });
  // Half an answer must fail: without its page token the next one would begin anew.
  return asRecord(JSON.parse(text));
}

/** Empty when the channel isn't live, or has only just begun. */
export async function findLiveVideoId(key: string, channelId: string, signal?: AbortSignal): Promise<string> {
  const asked = { part: 'id', channelId, eventType: 'live', type: 'video', maxResults: '1' };
  const { items } = await call(key, 'search', asked, signal);
  return textOr(asRecord(asRecord(asList(items)[0]).id).videoId);
}

/** `chatId` is empty when the video has no chat, or none any more. */
export async function liveChatIdOf(
  key: string,
  videoId: string,
  signal?: AbortSignal,
): Promise<{ chatId: string; title: string; state: string }> {
  const { items } = await call(key, 'videos', { part: 'liveStreamingDetails,snippet', id: videoId }, signal);
  const [video] = asList(items);
  if (!video) return { chatId: '', title: '', state: 'notfound' };
  const { liveStreamingDetails, snippet } = asRecord(video);
  const { title, liveBroadcastContent } = asRecord(snippet);
  return {
    chatId: textOr(asRecord(liveStreamingDetails).activeLiveChatId),
    title: textOr(title),
    state: textOr(liveBroadcastContent) || 'none',
  };
}

function textOr(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
