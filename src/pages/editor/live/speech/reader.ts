import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import type { TtsKind, TtsSettings } from '../../../../rules/speech/tts-records.ts';

/** Who reads the live aloud: the program with a voice of its own, or at the member site what the device has. */
export interface Reader {
  /** The panel's part in which its voice is chosen. */
  Voice: ComponentType<{ settings: TtsSettings }>;
  /** The panel's last words: where it is read. */
  Note: ComponentType<{ settings: TtsSettings }>;
  /** Keeps what the panel shows up to date. Gives the way to end it. */
  watch(): () => void;
  switchTo(on: boolean): unknown;
  trySample(kind: TtsKind, settings: TtsSettings): unknown;
  /** Drops the sentences that are still to be read. */
  stop(): unknown;
}

const registered = signal<Reader | null>(null);
/** Null where nobody can read. */
export const reader: ReadonlySignal<Reader | null> = registered;

export function registerReader(one: Reader): void {
  registered.value = one;
}
