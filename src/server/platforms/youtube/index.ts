import type { LiveConnection } from '../live-connection.ts';
import type { LiveReader, ReaderCallbacks, ReaderHandle } from '../live-reader.ts';
import { connectionOver } from '../reader-connection.ts';
import { BAD_TARGET_MESSAGE, parseTarget, VIDEO_URL_MESSAGE } from './channel.ts';
import { chatReader } from './chat-reader.ts';
import { officialReader } from './official-reader.ts';
import type { YouTubeReaderOptions } from './reader-options.ts';

/** The ways to read YouTube, by the name that a setting gives them. */
export const READERS: ReadonlyMap<string, LiveReader<YouTubeReaderOptions>> = new Map([
  ['unofficial', chatReader],
  ['official', officialReader],
]);
export const DEFAULT_READER = 'unofficial';

/** A name that doesn't exist gives the default: a bad setting never stops a live. */
export function readerOf(name = DEFAULT_READER): LiveReader<YouTubeReaderOptions> {
  return READERS.get(name) ?? chatReader;
}

/** For the settings. */
export function readerList(): { id: string; label: string; needsApiKey: boolean }[] {
  return Array.from(READERS, ([id, { label, needsApiKey }]) => ({ id, label, needsApiKey }));
}

export function createReader(
  name: string | undefined,
  target: string,
  options: YouTubeReaderOptions,
  callbacks: ReaderCallbacks,
): ReaderHandle {
  return readerOf(name).create(target, options, callbacks);
}

/** `channel`: as the streamer has typed it. Fails with what to type instead. */
export function createYouTubeConnection(
  channel: string,
  { reader, ...options }: YouTubeReaderOptions & { reader?: string },
): LiveConnection {
  const target = parseTarget(channel);
  if (!target) throw new Error(BAD_TARGET_MESSAGE);
  if (target.kind === 'video') throw new Error(VIDEO_URL_MESSAGE);
  return connectionOver('yt-adapter', (callbacks) => createReader(reader, target.value, options, callbacks));
}
