/**
 * What a reader of one platform's chat reports, and how it is driven. A reader prices, matches and runs nothing; an
 * adapter gives it the face of a `LiveConnection`.
 */

/** Empty texts where the platform doesn't tell. */
export interface Who {
  id: string;
  handle: string;
  nickname: string;
  avatarUrl: string;
}

/** One thing that a viewer did. Made anew for each, and owned by whoever receives it. */
export type LiveEvent =
  | { kind: 'comment'; who: Who; text: string }
  | GiftEvent
  /** `count`: new likes since the last reading; `total`: all of the broadcast. */
  | { kind: 'like'; who: Who; count: number; total: number }
  /** `count`: memberships or subscriptions that it stands for, at least 1. */
  | SubscribeEvent
  | { kind: 'follow'; who: Who };

export interface GiftEvent {
  kind: 'gift';
  who: Who;
  count: number;
  /** The value of all `count` units. */
  coins: number;
  /** The value of one unit. */
  giftDiamond: number;
  giftName: string;
  giftId: string;
  giftImg: string;

  // Only from the platforms that have them.
  text?: string;
  giftImgRaw?: string;
  /** No price is known for it. */
  unknownGift?: boolean;
  /** The picture's file key, which tells gifts of one name apart. */
  giftAsset?: string;
  amountNote?: string;
  scColorArgb?: number;
  currency?: string;
  amountText?: string;
  bits?: number;
}

export interface SubscribeEvent {
  kind: 'subscribe';
  who: Who;
  count: number;

  // Only from Twitch.
  tier?: string;
  months?: number;
  gifted?: true;
  to?: string;
}

export interface ReaderCallbacks {
  /** The reader goes on whatever it throws. */
  onEvent(event: LiveEvent): void;
  /** The platform has sent something, if only that there is nothing new. */
  onHeard(): void;
  /** A lost line is open again. */
  onReopened(): void;
  /** The broadcast is over; the reader has stopped for good. */
  onStreamEnd(): void;
  /** The line has ended, and the reader won't open another. */
  onDisconnected(): void;
  /** A failure that the reader survived, or the reason right before `onDisconnected`. */
  onError(error: unknown): void;
}

/** Serves one connection; the next one gets a new handle. */
export interface ReaderHandle {
  /** Resolves once reading has begun. A `disconnect` meanwhile wins. */
  connect(): Promise<void>;
  /** Stops at once: no event follows, whatever is still under way. */
  disconnect(): void;
  /** What is being read; empty until known. */
  getRoomId(): string;
  /** Only YouTube has one. */
  getVideoId(): string;
}

export interface LiveReader<Options> {
  /** Asks nothing of the network yet. `target` names the channel. */
  create(target: string, options: Options, callbacks: ReaderCallbacks): ReaderHandle;
  /** Whether the streamer has to bring an API key. */
  needsApiKey: boolean;
  /** What the settings call it. */
  label: string;
}
