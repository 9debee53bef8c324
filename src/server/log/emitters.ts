/** News from the server's logic to the people who watch it. A delivery that fails is dropped; no caller fails. */
export interface Emitters {
  /**
   * Shows the streamer one line: a marker emoji, a blank, a Japanese sentence. With a user name it also reaches
   * that account's open pages.
   */
  emitLog(message: string, username?: string): void;
  /** Plays an action's sound on the streamer's PC, unless another device has taken the sound; a test always plays. */
  emitPlayAudio(username: string, audio: ActionSound | null | undefined, isTest?: boolean): void;
  /** Writes a failure of the Minecraft console, at most once a minute for each code. */
  rconLogThrottled(line: string, code: string): void;
}

/** An action's sound: an address or a stored file, and a volume from 0, silent, to 100. */
export interface ActionSound {
  url?: string | null;
  file?: string | null;
  volume?: number | null;
}
