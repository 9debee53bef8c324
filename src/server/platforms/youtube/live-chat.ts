import { HttpRefusal } from '../../../common/ask-web.ts';
import { errorText } from '../../../common/error-text.ts';
import { asList, asRecord } from '../../../rules/values.ts';
import { fetchPage, READ_LANG, READ_REGION, valueIn, type WebKey, webKeyOf } from './web.ts';

/** The chat of a broadcast that is on air. */
export interface LiveChat extends WebKey {
  videoId: string;
  /** Where to go on reading. YouTube gives a new one with every answer. */
  continuation: string;
  /** What the chat's page shows from the start, oldest first. `continuation` goes on behind it. */
  shown: readonly unknown[];
}

const NOT_YET = 'まだ配信が見つかりません。配信を開始してから少し時間を置いて、もう一度お試しください。';
/** Who was given a new handle is live all the same, and would wait in vain. */
const NO_CHANNEL = 'そのチャンネルが見つかりません（名前が違うかもしれません）';

/** The streamer can do something about it, so the text says what. `cause`: why YouTube couldn't be asked. */
export class NoLive extends Error {
  readonly code = 'NO_LIVE';
  constructor(cause?: unknown, advice = NOT_YET) {
    super(cause ? `${advice}（${errorText(cause)}）` : advice, { cause });
  }
}

/** `target`: a channel id, or a handle with its "@". `videoIdHint`: a video to try first. */
export async function findLiveChat(target: string, videoIdHint: string, signal: AbortSignal): Promise<LiveChat> {
  const pages: string[] = [];
  if (videoIdHint) pages.push(`/watch?v=${encodeURIComponent(videoIdHint)}`);
  if (target) pages.push(`/${target.startsWith('@') ? '' : 'channel/'}${encodeURIComponent(target)}/live`);
  let failure: unknown;
  let advice = NO_CHANNEL;
  for (const path of pages) {
    try {
      const page = await fetchPage(path, signal);
      advice = NOT_YET;
      const chat = await openChat(page, signal);
      if (chat) return chat;
    } catch (error) {
      // This is an answer too: there is no such page.
      if (!(error instanceof HttpRefusal && error.status === 404)) failure = error;
    }
  }
  throw new NoLive(failure, failure ? NOT_YET : advice);
}

/**
 * Null unless the page's own video is on air. A channel that isn't live shows its waiting room or its last broadcast,
 * beside other channels' videos that may well be live.
 */
async function openChat(livePage: string, signal: AbortSignal): Promise<LiveChat | null> {
  // The page around it says of other videos whether they are live.
  const details = recordIn(livePage, /"videoDetails"/);
  const videoId = valueIn(details, 'videoId', '[\\w-]{11}');
  const isLive = /"isLive"\s*:\s*(true|false)/.exec(details)?.[1] === 'true';
  if (!videoId || !isLive) return null;

  const chatPath = `/live_chat?is_popout=1&v=${videoId}&hl=${READ_LANG}&gl=${READ_REGION}`;
  const page = await fetchPage(chatPath, signal);
  const continuation = valueIn(page, 'continuation', '[^"]{10,}');
  const chat = { videoId, ...webKeyOf(page), continuation, shown: shownActions(page) };
  return chat.key && chat.continuation ? chat : null;
}

function shownActions(page: string): readonly unknown[] {
  try {
    const { contents, continuationContents } = asRecord(JSON.parse(recordIn(page, /ytInitialData\W*=/)));
    const chat = asRecord(contents).liveChatRenderer ?? asRecord(continuationContents).liveChatContinuation;
    return asList(asRecord(chat).actions);
  } catch {
    // The chat can be read on without them.
    return [];
  }
}

/** The first record behind this name, as text: the page around it is no JSON. */
function recordIn(page: string, name: RegExp): string {
  const found = page.search(name);
  const start = found < 0 ? -1 : page.indexOf('{', found);
  if (start < 0) return '';
  let depth = 0;
  let isText = false;
  for (let at = start; at < page.length; at++) {
    const char = page[at];
    if (char === '"') isText = !isText;
    else if (isText && char === '\\') at++;
    else if (!isText && char === '{') depth++;
    else if (!isText && char === '}' && --depth === 0) return page.slice(start, at + 1);
  }
  return '';
}
