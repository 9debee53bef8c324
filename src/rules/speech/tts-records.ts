/** What can be read aloud, each switched on for itself. */
export const TTS_KINDS = ['comment', 'gift', 'follow', 'join'] as const;
export type TtsKind = (typeof TTS_KINDS)[number];

/**
 * How the streamer wants the live to be read. The member site keeps one such record, by which all their devices read,
 * with fields that nobody here knows. Any field can be missing.
 */
export interface TtsSettings {
  on?: boolean;
  kinds?: Partial<Record<TtsKind, boolean>>;
  /** Two letters, or "all". */
  lang?: string;
  /** Of the browser's voices, by name. */
  voice?: string;
  /** Of VOICEVOX's voices, by number. */
  vvSpeaker?: number;
  /** 1 is how the voice speaks by itself; so it is for the pitch. */
  rate?: number;
  pitch?: number;
  /** In percent. */
  volume?: number;
  readName?: boolean;
  /** Of a comment, in letters. */
  maxLen?: number;
  skipOld?: boolean;
  stripEmoji?: boolean;
  stripUrl?: boolean;
  /** One on each line. The overlay with the comments leaves them out too. */
  ngWords?: string;
}

/** How it stands with VOICEVOX, whose voices read. */
export interface VoicevoxStatus {
  phase: 'idle' | 'checking' | 'downloading' | 'extracting' | 'starting' | 'ready' | 'error';
  /** Of the download, from 0 to 1. */
  progress: number;
  version: string;
  gpu: boolean;
  /** Empty but in the phase "error". */
  error: string;
  ready: boolean;
  /** It is installed when the live is over. */
  waitingLive: boolean;
  /** Nobody is offered a voice whose name has one of these in it. */
  excludeSpeakers: readonly string[];
  defaultSpeaker: number;
}

export interface VoicevoxSpeaker {
  name: string;
  styles: readonly { id: number; name: string }[];
}
