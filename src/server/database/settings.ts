/** Small lasting settings of every feature: text keys, text values. */
export interface Settings {
  /** Null when the key was never written. */
  getSetting(key: string): string | null;
  /** Stores the value as text; none becomes the empty text, which is how a setting is cleared. */
  setSetting(key: string, value: unknown): void;
}
