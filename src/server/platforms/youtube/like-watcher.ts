import { HttpRefusal } from '../../../common/ask-web.ts';
import type { LiveEvent } from '../live-reader.ts';
import { fetchData, fetchPage, valueIn, type WebKey, webKeyOf } from './web.ts';

/**
 * The chat says nothing of likes, and YouTube never says whose they are. So this reads the video's total every few
 * seconds and tells by how many it has grown.
 */
export interface LikeWatcher {
  start(): void;
  /** At once: nothing is told any more, whatever is still under way. */
  stop(): void;
  /** Undefined before the first reading. */
  readonly lastTotal: number | undefined;
  /** One reading, of which nobody is told. */
  _readOnce(): Promise<Reading>;
}

/** Undefined where the answer doesn't tell. */
interface Reading {
  likes: number | undefined;
  viewers: number | undefined;
}

interface LikeCallbacks {
  onLike?(event: LiveEvent): void;
  onViewers?(count: number): void;
  /** Readings fail. Said once, until one has succeeded again. */
  onError?(error: unknown): void;
}

/** Rules ask for hundreds of likes, so some seconds don't matter. */
export const LIKE_POLL_MS = 5000;
const MANY_FAILURES = 3;

export function createLikeWatcher(videoId: string, { onLike, onViewers, onError }: LikeCallbacks): LikeWatcher {
  const stopping = new AbortController();
  const { signal } = stopping;
  /** The page that has it is large, so it is kept while it works. */
  let webKey: WebKey | undefined;
  let total: number | undefined;
  let failures = 0;
  let timer: NodeJS.Timeout | undefined;

  async function readKey(): Promise<WebKey> {
    const page = await fetchPage(`/watch?v=${encodeURIComponent(videoId)}`, signal).catch((error) => {
      if (error instanceof HttpRefusal) return error.text;
      throw error;
    });
    const found = webKeyOf(page);
    if (found.key) return found;
    throw Object.assign(new Error('いいねの取得口を見つけられませんでした'), { code: 'NO_LIKE_ENDPOINT' });
  }

  async function _readOnce(): Promise<Reading> {
    webKey ??= await readKey();
    const answer = await fetchData('player', webKey, { videoId }, signal);
    const numberIn = (name: string) => {
      const digits = valueIn(answer, name, '\\d+');
      return digits ? Number(digits) : undefined;
    };
    return { likes: numberIn('likeCount'), viewers: numberIn('viewCount') };
  }

  function take({ likes, viewers }: Reading) {
    if (likes !== undefined) {
      const before = total;
      total = likes;
      if (before === undefined) {
        console.log(`[youtube-likes] 見張りを始めました（今のいいね ${likes}・ここから増えたぶんだけ流します）`);
      } else if (likes > before) {
        // Fewer means that some were taken back, which no rule asks for.
        const who = { id: '', handle: '', nickname: '', avatarUrl: '' };
        onLike?.({ kind: 'like', who, count: likes - before, total: likes });
      }
    }
    if (viewers !== undefined) onViewers?.(viewers);
  }

  async function turn() {
    try {
      const reading = await _readOnce();
      if (signal.aborted) return;
      failures = 0;
      take(reading);
    } catch (error) {
      if (signal.aborted) return;
      failures++;
      if (failures >= MANY_FAILURES) webKey = undefined;
      if (failures === 1) onError?.(error);
    }
    timer = setTimeout(turn, failures >= MANY_FAILURES ? 4 * LIKE_POLL_MS : LIKE_POLL_MS);
  }

  return {
    start: () => void turn(),
    stop() {
      stopping.abort();
      clearTimeout(timer);
    },
    get lastTotal() {
      return total;
    },
    _readOnce,
  };
}
