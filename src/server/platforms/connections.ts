import type { Platform } from '../../rules/platforms.ts';

/** The open live connections: one primary for a streamer, and extra ones on other platforms. */
export interface Connections {
  /** By user name. The primary's set is the one whose rules run. */
  readonly connections: Map<string, ConnectionEntry>;
  /** By user name, then platform. */
  readonly extraConns: Map<string, Map<Platform, ConnectionEntry>>;
  extraOf(username: string, platform: Platform): ConnectionEntry | undefined;
  anyConnected(username: string): boolean;
  connectedPlatformCount(username: string): number;
  /** Whether anything at all is live. Sample viewers then stay away from the overlays. */
  anyLiveConnection(): boolean;
}

export interface ConnectionEntry {
  /** The platform's own connection. */
  tiktokLive: unknown;
  setId: number | null;
  platform: Platform;
}

export function createConnections(): Connections {
  const connections = new Map<string, ConnectionEntry>();
  const extraConns = new Map<string, Map<Platform, ConnectionEntry>>();
  const connectedPlatformCount = (username: string) =>
    (connections.has(username) ? 1 : 0) + (extraConns.get(username)?.size ?? 0);
  return {
    connections,
    extraConns,
    extraOf: (username, platform) => extraConns.get(username)?.get(platform),
    anyConnected: (username) => connectedPlatformCount(username) > 0,
    connectedPlatformCount,
    anyLiveConnection: () => connections.size > 0 || [...extraConns.values()].some((extras) => extras.size > 0),
  };
}
