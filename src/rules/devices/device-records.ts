/** What server, editor and member site tell each other of the things that rules can reach. */

/** What a kind of SwitchBot device can be told. The first entry one of whose words stands in a device's type has it. */
export interface SwitchbotKind {
  key: string;
  label: string;
  match: readonly string[];
  commands: readonly SwitchbotCommand[];
  /** The streamer types the command. For devices that no entry fits. */
  freeform?: boolean;
}

export interface SwitchbotCommand {
  command: string;
  label: string;
  param:
    | { type: 'int'; min?: number; max?: number; placeholder: string }
    | { type: 'text'; placeholder: string }
    /** It takes none. */
    | null;
}

export interface SwitchbotDevice {
  deviceId: string;
  deviceName: string;
  deviceType: string;
  /** It is a remote control that a hub plays. */
  infrared: boolean;
}

export interface SwitchbotScene {
  sceneId: string;
  sceneName: string;
}

/** The keys themselves are never told. */
export interface SwitchbotConfig {
  hasToken: boolean;
  hasSecret: boolean;
}

/** How it stands with the wristband. Texts are empty when there is nothing to say. */
export interface PavlokStatus {
  /** "reconnecting": the line has dropped, and the same wristband is being called back. */
  state: 'disconnected' | 'connecting' | 'connected' | 'reconnecting';
  name: string;
  error: string;
  /** Whether Windows knows it too; one that it doesn't know drops after half a minute. */
  pair: 'unknown' | 'checking' | 'pairing' | 'paired' | 'unpaired' | 'failed';
  pairError: string;
  /** The one that was connected last. */
  savedName: string;
}

/** How it stands with a PC game that the program installs and starts. */
export interface GameStatus {
  phase: 'idle' | 'checking' | 'downloading' | 'extracting' | 'ready' | 'error';
  /** Of the download, from 0 to 1. */
  progress: number;
  /** Empty but in the phase "error". */
  error: string;
  /** The newest version that is here, or empty. */
  installed: string;
  /** The newest that there is; empty while nobody knows. */
  latest: string;
  name: string;
  /** Of the download in bytes; 0 when it isn't told. */
  size: number;
  running: boolean;
  updatable: boolean;
  /** A newer version is being prepared, and nobody has to wait for it. */
  background: boolean;
}

/** How it stands with a mod that the program puts into a game of the streamer's. */
export type ModStatus = Readonly<{
  id: string;
  name: string;
  /** The one that ships with the program. */
  version: string;
}> &
  (
    | Readonly<{ found: false; exe: string }>
    | Readonly<{
        found: true;
        how: 'chosen' | 'steam';
        /** The game's folder. */
        dir: string;
        installed: boolean;
        /** The one in the game. */
        modVersion: string;
        update: boolean;
        /** The game runs, and the mod in it answers. */
        running: boolean;
        /** What the game has last written down against the mod. */
        modError: Readonly<{ text: string; line: number }> | null;
      }>
  );

/** The line between the streamer's account and a player on Roblox, as the member site has it. */
export type RobloxState = Readonly<{
  /** Whether the account may use it at all. */
  allowed: boolean;
  /** What rules can set off in the games. */
  picks: readonly RobloxPick[];
  paired?: boolean;
  /** With `linkedAt` it tells one link from the next. */
  robloxUserId?: number | string;
  linkedAt?: number | string;
  /** The player is in a game. */
  live?: boolean;
  /** To be entered in a game, until this time in ms. */
  code?: Readonly<{ code: string; expiresAt: number }> | undefined;
  /** False while the site can't reach the games. */
  enabled?: boolean;
  /** By game, the address that opens it. */
  launch?: Readonly<Record<string, string>>;
}>;

export type RobloxPick = Readonly<{ id: string; label: string; group?: string }>;
