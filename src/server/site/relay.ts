/** The realtime line to the member site. While it is down, what is sent is gone; nobody waits for it. */
export interface Relay {
  relayEvent(event: string, payload: unknown): void;
  /** Who is live on TikTok. The site hears it again after every reconnection. */
  setStreamerProfile(profile: { uniqueId: string; nickname: string; avatarUrl: string }): void;
  /** Asks and gives the answer, or undefined when none came in time. Never fails. */
  askSite(event: string, payload: unknown, timeLimitMs: number): Promise<unknown>;
  getStatus(): { connected: boolean };
  /** Another device of the streamer plays the sounds. */
  soundElsewhere(): boolean;
  /** Overlay data has changed; it is sent when it differs, at most every 2 s. `atOnce`: now, even when it doesn't. */
  notify(options?: { atOnce?: boolean }): void;
}
