import type { Socket } from 'socket.io-client';
import type { TtsKind, TtsSettings } from '../../../../../rules/speech/tts-records.ts';

/** The member site's own scripts, which only its pages have. Both may be missing there, too. */

export interface BrowserVoice {
  name: string;
  /** A language tag: "ja-JP". */
  lang: string;
}

/** Reads aloud with the voices that the browser has. */
export interface BrowserReader {
  /** This browser can speak. */
  supported(): boolean;
  voices(): readonly BrowserVoice[];
  /** 0 sounds natural, 1 comes over the net, 2 is one of the computer's. */
  voiceRank(voice: BrowserVoice): number;
  /** The voice that reads with these settings. */
  pickVoice(settings: TtsSettings): BrowserVoice | null;
  setSettings(settings: TtsSettings): void;
  /** Whether this tab reads. */
  readHere(): boolean;
  setReadHere(reads: boolean): void;
  /** Says one sentence at once. Gives the voice's name, when it knows. */
  test(settings: TtsSettings, kind: TtsKind): string | null | Promise<string | null>;
  /** What waits isn't said either. */
  stop(): void;
  /** Hears there what happens in the live. */
  attach?(line: Socket, role: 'reader', overlayToken: string): void;
}

/** Decides which of the streamer's tabs and devices is heard. */
export interface SoundTab {
  /** False until it has learnt from the site who is heard. */
  ready(): boolean;
  /** The program is live, and reads by itself. */
  appLive(): boolean;
  /** This tab is heard. */
  canPlay(): boolean;
  /** "iphone", "cam", or another device. */
  holder(): string;
}

const scripts = globalThis as { QVRTTS?: BrowserReader; QVRSound?: SoundTab };

/** This browser can read aloud. Only then anybody asks its reader for more. */
export const canRead = () => scripts.QVRTTS?.supported() === true;
export const browserReader = () => scripts.QVRTTS as BrowserReader;
export const soundTab = () => scripts.QVRSound;
