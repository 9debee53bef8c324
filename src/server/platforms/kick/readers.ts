import type { LiveReader, ReaderCallbacks, ReaderHandle } from '../live-reader.ts';
import { type KickReaderOptions, pusherReader } from './pusher-reader.ts';

/** The ways to read Kick, by the name that a setting gives them. */
export const READERS: ReadonlyMap<string, LiveReader<KickReaderOptions>> = new Map([['pusher', pusherReader]]);
export const DEFAULT_READER = 'pusher';

/** A name that doesn't exist gives the default: a bad setting never stops a live. */
export function readerOf(name: string): LiveReader<KickReaderOptions> {
  return READERS.get(name) ?? pusherReader;
}

export function createReader(
  name: string,
  slug: string,
  options: KickReaderOptions,
  callbacks: ReaderCallbacks,
): ReaderHandle {
  return readerOf(name).create(slug, options, callbacks);
}
