import type { YouTubeGiftCatalog } from './gifts/gift-catalog.ts';
import type { ReadSoFar } from './poll-chat.ts';

/** Each reader takes what it needs. */
export interface YouTubeReaderOptions {
  gifts: YouTubeGiftCatalog;
  /** A video to try before the channel's own page. */
  videoIdHint?: string;
  /** One for all readers that follow each other. */
  soFar?: ReadSoFar | undefined;

  // Only the chat reader's.
  /** The pause between two readings. */
  pollMs?: number;
  /** Takes lines for the streamer. */
  onLog?(line: string): void;
  /** Once for each gift that nobody knows the price of. */
  onUnknownGift?(name: string, assetKey: string, image: string): void;
  /** Once for each viewer whose id is heard. Gifts that came before it told only the name. */
  onViewerKnown?(name: string, id: string): void;

  // Only the Data API reader's.
  apiKey?: string;
  /** The name of one of the `INTERVALS`. */
  pollInterval?: string;
}
